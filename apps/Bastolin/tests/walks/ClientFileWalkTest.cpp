#include "ClientFileWeek.h"

#include <QTextBrowser>

using namespace JqTest;

namespace {

/// Goes his way with the client's file, and looks at the coordinates after each adjustment.
class ClientFileJob : public Surveyor {
public:
    struct Outcome {
        QString command;
        bool isComputed = false, hasPlane = false; // which converts the heights
        double plane = NAN, height = NAN;          // the worst error of what he hands over
        QString doubts;                            // in boxes, questions and the log
        QString statements;                        // of the summary
    };

    ClientFileJob(const ClientFileWeek& itsWeek, const Slip& slip)
        : Surveyor(itsWeek.ground(), !itsWeek.isByTelephone), week(itsWeek)
    {
        if (!slip.name.empty())
            ground.listSlips[slip.name] = slip.values;
        step("委托方的 T47", [this] { work(); });
    }

    std::vector<Outcome> outcomes;
    QString refusals; // of what he typed

private:
    void work()
    {
        importFieldFile();
        if (week.fileComes == week.First)
            loadFile();
        if (week.measuresFirst)
            measure();
        adjust("gnssFreeAdjustment");
        if (week.fileComes == week.AfterFree)
            loadFile();
        for (const auto& mark : week.marks) {
            note(QString("\n    %1%2%3")
                     .arg(mark.name.c_str(), mark.plane ? " X Y" : "", mark.height ? " H" : ""));
            add(mark.name, mark.plane, mark.height);
            const auto error = desk->find<QLabel>("controlInputError").text();
            if (!error.isEmpty())
                refusals += mark.name.c_str() + error + '\n';
        }
        if (!week.measuresFirst)
            measure();
        if (week.fileComes == week.Last)
            loadFile();
        for (const auto& command : week.commands) {
            if (command.isReopened)
                reopen();
            outcomes.push_back(compute(command.name));
            if (command.isReopened)
                outcomes.back().command += "（重开后）";
            tell(outcomes.back());
        }
        if (outcomes.back().doubts.contains("高程异常有倾斜"))
            takePlane();
    }
    /// As that doubt advises.
    void takePlane()
    {
        fit();
        outcomes.push_back(compute("gnssPlanarRigidAdjustment"));
        outcomes.back().command += "（改选平面后）";
        outcomes.back().hasPlane = true;
        tell(outcomes.back());
    }
    int heightModel() const override { return JqDomain::HeightFittingType::Plane; }
    void loadFile()
    {
        const auto text = ground.parameterFile(week.heights, week.reach);
        const auto path = desk->folder.write("client.t47", text.c_str());
        desk->answers.choose(path).inDialog([this](QDialog& dialog) {
            press(dialog, "加载 T47…");
            press(dialog, "确定");
            note(dialog.findChild<QLabel*>("coordinateSettingsError")->text());
        });
        desk->run("gnssCoordinateSettings");
        note(QString("\n    加载 T47（高程 %1）").arg(int(week.heights)));
    }
    void measure()
    {
        for (const auto& name : week.measured) {
            note(QString("\n    %1 B L h").arg(name.c_str()));
            importPlace(name, week.isByTelephone ? Told::Roughly : Told::Exactly);
        }
    }

    Outcome compute(const char* command)
    {
        desk->selection.clear(); // an open property area costs half of the time
        const auto boxes = desk->answers.boxes().size();
        const auto logged = desk->log().size();
        Outcome outcome{.command = command,
                        .hasPlane = week.heights == ClientFileWeek::FileHeights::Plane};
        outcome.isComputed = adjust(command);
        if (outcome.isComputed) {
            QFile::remove(desk->folder.path("stations.csv"));
            saidWithExport();
            for (const auto& station : stationsIn(desk->folder.utf8Path("stations.csv")))
                compare(station, outcome);
            outcome.statements = summary();
        }
        QStringList said;
        for (const auto& box : desk->answers.boxes().sliced(boxes))
            said += box.text.split('\n');
        said += QString::fromStdString(desk->log().substr(logged)).split('\n').filter("请");
        said.replaceInStrings(QRegularExpression("^\\[[^\\]]*\\] |。$"), "");
        said.removeAll("");
        said.removeDuplicates();
        outcome.doubts = said.join('\n');
        return outcome;
    }
    void compare(const Station& station, Outcome& outcome) const
    {
        const auto truth = ground.onGrid(station.name);
        const double north = station.grid[0] - truth[0], east = station.grid[1] - truth[1];
        outcome.plane = std::fmax(outcome.plane, std::hypot(north, east));
        if (station.hasClientHeight)
            outcome.height = std::fmax(outcome.height, std::abs(station.grid[2] - truth[2]));
    }
    QString summary()
    {
        desk->show(DuVazuVa::GnssPageId::QualitySummary);
        const auto text = desk->find<QTextBrowser>("gnssQualitySummary").toPlainText();
        static const QRegularExpression about("看不出|才能检核|偏|已知|核对|固定差");
        return text.split('\n').filter(about).join('\n');
    }
    void tell(const Outcome& outcome)
    {
        note("\n    " + outcome.command + (outcome.isComputed ? "" : " 未完成") +
             QString("：X、Y 差 %1，H 差 %2")
                 .arg(outcome.plane, 0, 'f', 3)
                 .arg(outcome.height, 0, 'f', 3));
        for (const QString& line : outcome.doubts.split('\n', Qt::SkipEmptyParts))
            note("\n      提醒：" + line);
        for (const QString& line : outcome.statements.split('\n', Qt::SkipEmptyParts))
            note("\n      说明：" + line);
    }
    bool agreesTo(const QString&) override { return true; }
    void check() override {}

    const ClientFileWeek week;
};

/// Receivers put the network some metres off, and nothing else is wrong.
class RightFile : public Walk {
public:
    explicit RightFile(unsigned number) : week(number)
    {
        step("已知点全对", [this] {
            ClientFileJob job(week, {});
            job.take(0);
            note(QString::fromStdString(job.road()));
            EXPECT_EQ(job.refusals.toStdString(), "");
            for (const auto& outcome : job.outcomes)
                judge(outcome);
        });
    }

private:
    void judge(const ClientFileJob::Outcome& outcome)
    {
        const auto what = outcome.command.toStdString();
        const bool isFree = outcome.command.startsWith("gnssFree");
        EXPECT_TRUE(outcome.isComputed || !isFree) << what;
        EXPECT_FALSE(IsNamed(Accusing(outcome.doubts), "P\\d+")) << what << " accuses right marks";
        if (!outcome.isComputed)
            return;
        const bool isDoubted = !outcome.doubts.isEmpty();
        expectNear(what + " X、Y", outcome.plane, 0, isDoubted ? 15 : 0.15);
        if (outcome.hasPlane)
            expectNear(what + " H", outcome.height, 0, isDoubted ? 15 : 0.15);
        EXPECT_TRUE(!isDoubted || week.isByTelephone || outcome.plane > 0.04 ||
                    outcome.height > 0.04)
            << what << " false alarm";
    }
    void check() override {}

    const ClientFileWeek week;
};

/// One typed value is wrong.
class WrongMark : public MistypedWeek {
public:
    explicit WrongMark(unsigned number) : week(number)
    {
        step("一个已知值有错", [this] {
            const Slip slip = anySlip(week.ground(), week.marks);
            ClientFileJob job(week, slip);
            job.take(0);
            note(QString::fromStdString(job.road()));
            if (!job.refusals.isEmpty())
                EXPECT_EQ(AccusedBy(job.refusals, week.marks), std::vector{slip.name});
            else
                for (const auto& outcome : job.outcomes)
                    judge(outcome, slip);
        });
    }

private:
    void judge(const ClientFileJob::Outcome& outcome, const Slip& slip)
    {
        const auto what = outcome.command.toStdString();
        const auto accused = AccusedBy(outcome.doubts, week.marks);
        const bool isAccused = std::ranges::count(accused, slip.name) > 0;
        EXPECT_TRUE(accused.empty() || isAccused) << what << " accuses right marks alone";
        EXPECT_TRUE(!outcome.isComputed || isAccused ||
                    IsSaidToBeUnchecked(outcome.statements, slip, week.ground().listed(slip.name)))
            << what << " is silent";
        if (outcome.isComputed && !outcome.command.startsWith("gnssPlanar"))
            expectNear(what + " X、Y", outcome.plane, 0, 15); // no mark moves it
    }
    void check() override {}

    const ClientFileWeek week;
};

TEST(ClientFileWalk, RightMarksAreNotAccused)
{
    TakeWalks<RightFile>({.walks = 4, .steps = 1});
}

TEST(ClientFileWalk, AWrongMarkIsNamedOrSaidToBeUnchecked)
{
    TakeWalks<WrongMark>({.walks = 4, .steps = 1});
}

} // namespace
