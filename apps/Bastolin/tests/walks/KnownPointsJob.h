#pragma once

#include "Accusations.h"

#include <QTextBrowser>

namespace JqTest {

/// Goes his way through one week, and compares what he would hand over with the ground.
class KnownPointsJob : public Surveyor {
public:
    KnownPointsJob(const KnownPointsWeek& itsWeek, Slip itsSlip)
        : Surveyor(itsWeek.ground(), true), slip(std::move(itsSlip)), week(itsWeek)
    {
        if (!slip.name.empty())
            ground.listSlips[slip.name] = slip.values;
        step("控制网", [this] { work(); });
    }

    struct Outcome {
        std::map<std::string, Triple> exported; // what isn't there is no number
        QString doubts;                         // in boxes, questions, the dialog and the log
        QString statements;                     // of the summary, about what nothing checks
    };
    /// By point, the worst of its values, or of its X and Y.
    std::map<std::string, double> errors(std::size_t values = 3) const
    {
        std::map<std::string, double> worst;
        for (const auto& [name, place] : outcome.exported) {
            const auto truth = ground.onGrid(name);
            for (std::size_t i = 0; i < values; ++i)
                worst[name] = std::fmax(worst[name], std::abs(place[i] - truth[i]));
        }
        return worst;
    }

    /// Its X and Y, or its height, no longer take part.
    void untick(const std::string& name, bool plane)
    {
        emit desk->context.requests.setControlTargetUse(name.c_str(), plane, false);
        QApplication::processEvents();
    }
    void clearHeight(const std::string& name)
    {
        desk->selectPoint(name.c_str(), DuVazuVa::GnssPageId::Controls);
        desk->type("targetCoordinate2", "");
        applied();
    }
    void correct()
    {
        ground.listSlips.clear();
        type(slip.name, told[slip.name].plane, told[slip.name].height);
    }
    void compute()
    {
        desk->selection.clear(); // an open property area costs half of the time
        outcome = {};
        const auto boxes = desk->answers.boxes().size();
        const auto logged = desk->log().size();
        if (week.isFitted && !fit())
            note("(没有参数)");
        note(week.command);
        adjust(week.command);
        outcome.statements = statements();
        QFile::remove(desk->folder.path("stations.csv"));
        saidWithExport();
        if (QFile::exists(desk->folder.path("stations.csv")))
            for (const auto& station : stationsIn(desk->folder.utf8Path("stations.csv")))
                outcome.exported[station.name] = comparable(station);
        QStringList said{fitDoubts};
        for (const auto& box : desk->answers.boxes().sliced(boxes))
            if (!box.text.contains("一并拟合")) // which the guide explains
                said += box.text.split('\n');
        const auto lines = QString::fromStdString(desk->log().substr(logged)).split('\n');
        said += lines.filter("请");
        said.removeAll("");
        said.removeDuplicates();
        outcome.doubts = said.join('\n');
    }

    Outcome outcome;
    const Slip slip;

private:
    void work()
    {
        importFieldFile();
        if (week.isListed)
            importKnown();
        else
            typeKnown();
        compute();
    }
    void importKnown()
    {
        std::string lines;
        for (const auto& point : week.known) {
            auto target = Text(ground.listed(point.name));
            if (!point.height)
                target.resize(target.rfind(',') + 1);
            lines += point.name + Text(ground.measured(point.name), 10, 10, 4) + target + '\n';
            told[point.name] = {.plane = true, .height = point.height, .place = Told::Exactly};
        }
        takeControls(lines);
    }
    void typeKnown()
    {
        adjust("gnssFreeAdjustment");
        for (const auto& point : week.known)
            add(point.name, point.plane, point.height);
    }
    int heightModel() const override { return week.heightModel; }
    bool agreesTo(const QString&) override { return true; }

    QString statements()
    {
        desk->show(DuVazuVa::GnssPageId::QualitySummary);
        QStringList found;
        const auto text = desk->find<QTextBrowser>("gnssQualitySummary").toPlainText();
        for (const QString& line : text.split('\n'))
            if (line.contains("看不出") || line.contains("才能检核"))
                found << line;
        return found.join('\n');
    }
    Triple comparable(const Station& station) const
    {
        Triple grid = station.grid;
        if (!week.known[0].plane)
            grid[0] = grid[1] = NAN;
        if (!station.hasClientHeight)
            grid[2] = NAN;
        return grid;
    }
    void check() override {}

    const KnownPointsWeek week;
};

} // namespace JqTest
