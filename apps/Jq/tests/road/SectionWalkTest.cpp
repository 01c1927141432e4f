#include "Walk.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "road/HdmSimplifyDialog.h"
#include "road/StationMatchDialog.h"
#include "road/StationOffsetDialog.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <gtest/gtest.h>

#include <cmath>

using namespace JqTest;

namespace {

struct Bend {
    double across = 0, height = 0; // from the centre
};
using Side = std::vector<Bend>;

/// The ground beside a station.
struct Section {
    double station = 0;
    Side left, right;
};

/// How far the ground is from the drawn line.
double Distance(const Bend& point, const Side& line)
{
    double nearest = line.empty()
                         ? INFINITY
                         : std::hypot(point.across - line[0].across, point.height - line[0].height);
    for (std::size_t i = 1; i < line.size(); ++i) {
        const auto& [x, y] = line[i - 1];
        const double run = line[i].across - x, rise = line[i].height - y;
        const double square = run * run + rise * rise;
        const double part =
            square == 0
                ? 0
                : std::clamp(((point.across - x) * run + (point.height - y) * rise) / square, 0.,
                             1.);
        nearest = std::min(
            nearest, std::hypot(point.across - x - part * run, point.height - y - part * rise));
    }
    return nearest;
}

/// Ground lines and cross sections come and are corrected, thinned, renumbered and paired in
/// dialogs that stay open. What a dialog shows must still be the ground, at the stations that it
/// names.
class SectionDay : public Walk {
public:
    explicit SectionDay(unsigned) : Walk(&answers)
    {
        JqShared::SetProgramDirectory(folder.path("Jq"));
        measure("甲");
        measure("乙");
        for (QDialog* dialog : dialogs)
            choose(*dialog);
        step("重新测量", 2, [this] { measure(any(QStringList{"甲", "乙"})); });
        for (QDialog* dialog : dialogs) {
            const std::string title = dialog->windowTitle().toStdString() + "：";
            step(title + "选择文件", 2, [this, dialog] { choose(*dialog); });
            step(title + "执行", 5, [this, dialog] { run(*dialog); });
        }
        step("纵断面抽稀", 3, [this] { thinLine(); });
        step("加值", 2, [this] {
            editor<QDoubleSpinBox>(offset, "加值:")->setValue(any(std::array{0., 200., -3.5}));
        });
        step("抽稀阈值", 2, [this] {
            editor<QDoubleSpinBox>(thinning, "抽稀阈值:")->setValue(any(std::array{0.02, 0.1, 1.}));
        });
        step("处理模式", 2, [this] {
            auto& mode = *editor<QComboBox>(matching, "处理模式:");
            mode.setCurrentIndex(1 - mode.currentIndex());
        });
    }
    ~SectionDay() override { JqShared::SetProgramDirectory({}); }

private:
    struct Ground {
        std::vector<Section> sections;
        Side line; // by station
    };

    double wave(double low, double high) { return low + (high - low) * double(pick(1001)) / 1000; }

    Side measureSide()
    {
        Side side(1);
        for (auto count = 2 + pick(8); count > 0; --count)
            side.push_back({side.back().across + std::round(wave(5, 60)) / 10,
                            side.back().height + std::round(wave(-50, 50)) / 100});
        return side;
    }

    /// The ground line and the sections mostly have the same stations.
    void measure(const QString& name)
    {
        Ground next;
        const int gaps = oneIn(2) ? 1000 : 4;
        QByteArray sections = "HINTCAD5.83_HDM_SHUJU\n", line = "HINTCAD5.83_DMX_SHUJU\n";
        double station = double(pick(3)) * 1000, height = 40;
        for (auto count = 3 + pick(10); count > 0; --count) {
            station += 20;
            if (!oneIn(gaps)) {
                height += std::round(wave(-50, 50)) / 100;
                next.line.push_back({station, height});
                line += number(station) + '\t' + number(height) + '\n';
            }
            if (oneIn(gaps))
                continue;
            next.sections.push_back({station, measureSide(), measureSide()});
            sections += number(station) + '\n' + textOf(next.sections.back().left) +
                        textOf(next.sections.back().right);
        }
        folder.write(name + ".hdm", sections);
        folder.write(name + ".dmx", line);
        folder.write(name + ".prj",
                     "HINTCAD6.00_PRJ_SHUJU\n101 = road.pm\n103 = " + name.toUtf8() + ".dmx\n");
        grounds[name] = next;
    }
    static QByteArray number(double value) { return QByteArray::number(value, 'f', 3); }
    static QByteArray textOf(const Side& side)
    {
        QByteArray text = QByteArray::number(side.size() - 1);
        for (std::size_t i = 1; i < side.size(); ++i)
            text += ' ' + number(side[i].across - side[i - 1].across) + ' ' +
                    number(side[i].height - side[i - 1].height);
        return text + '\n';
    }

    void choose(QDialog& dialog)
    {
        const QString name = any(QStringList{"甲", "乙"});
        answers.choose(folder.path(name + ".hdm"));
        pressBeside(dialog, &dialog == &thinning ? "文件:" : "横断面文件:");
        if (&dialog != &matching)
            return;
        answers.choose(folder.path(name + ".dmx"));
        pressBeside(dialog, "地面线文件:");
    }

    void run(QDialog& dialog)
    {
        press(dialog, &dialog == &thinning ? "执行抽稀" : &dialog == &offset ? "执行加值" : "执行");
        const auto& [sections, line] =
            grounds[QFileInfo(dialog.findChild<QLineEdit*>()->text()).baseName()];
        auto& result = made[&dialog] = sections;
        if (&dialog == &matching && editor<QComboBox>(matching, "处理模式:")->currentIndex() == 1)
            std::erase_if(result, [&](const Section& section) {
                return std::ranges::count(line, section.station, &Bend::across) == 0;
            });
        else if (&dialog == &matching && sections.size() != line.size())
            result.clear(); // they can't be paired
        else if (&dialog == &matching)
            for (std::size_t i = 0; i < line.size(); ++i)
                result[i].station = line[i].across;
        EXPECT_EQ(shownBy(dialog).size(), result.size());
        EXPECT_FALSE(showsText(dialog, "请核实"));
    }

    /// Stations at whole multiples of the spacing stay, and may bend the chord by which the others
    /// were judged.
    void thinLine()
    {
        const QString name = any(QStringList{"甲", "乙"});
        const double threshold = any(std::array{0.02, 0.1, 1.});
        const int spacing = any(std::array{40, 100});
        answers.choose(folder.path(name + ".prj"));
        pressBeside(profile, "文件:");
        editor<QDoubleSpinBox>(profile, "抽稀阈值:")->setValue(threshold);
        editor<QSpinBox>(profile, "DMX桩号间距:")->setValue(spacing);
        press(profile, "执行抽稀");
        Side shown;
        for (const QString& line : profile.findChild<QPlainTextEdit*>()->toPlainText().split('\n'))
            if (const auto cells = line.simplified().split(' '); cells.size() == 2)
                shown.push_back({cells[0].toDouble(), cells[1].toDouble()});
        for (const Bend& point : grounds[name].line) {
            expectNear("纵断面上的点", Distance(point, shown), 0, 2 * threshold + 0.01);
            EXPECT_TRUE(std::fmod(point.across, spacing) != 0 ||
                        std::ranges::count(shown, point.across, &Bend::across) == 1)
                << point.across;
        }
    }

    // What is shown

    static std::vector<Section> shownBy(const QDialog& dialog)
    {
        std::vector<Section> sections;
        const auto lines = dialog.findChild<QPlainTextEdit*>()->toPlainText().split('\n');
        for (int i = 1; i + 2 < lines.size(); i += 3)
            sections.push_back({lines[i].toDouble(), sideOf(lines[i + 1]), sideOf(lines[i + 2])});
        return sections;
    }
    static Side sideOf(const QString& line)
    {
        const auto numbers = line.split(' ', Qt::SkipEmptyParts);
        Side side(1);
        for (int i = 1; i + 1 < numbers.size(); i += 2)
            side.push_back({side.back().across + numbers[i].toDouble(),
                            side.back().height + numbers[i + 1].toDouble()});
        EXPECT_EQ(numbers.value(0).toInt(), int(side.size()) - 1);
        return side;
    }

    void check() override
    {
        for (QDialog* dialog : dialogs) {
            const auto shown = shownBy(*dialog);
            if (shown.empty())
                continue;
            const auto& truth = made[dialog];
            ASSERT_EQ(shown.size(), truth.size());
            const double added =
                dialog == &offset ? editor<QDoubleSpinBox>(offset, "加值:")->value() : 0;
            const double threshold =
                dialog == &thinning ? editor<QDoubleSpinBox>(thinning, "抽稀阈值:")->value() : 0;
            for (std::size_t i = 0; i < truth.size(); ++i) {
                expectNear("桩号", shown[i].station, truth[i].station + added, 1e-6);
                expectGround(shown[i].left, truth[i].left, threshold);
                expectGround(shown[i].right, truth[i].right, threshold);
            }
        }
    }

    void expectGround(const Side& shown, const Side& truth, double threshold)
    {
        EXPECT_TRUE(threshold > 0 || shown.size() == truth.size());
        expectNear("边缘", shown.back().across, truth.back().across, 0.01);
        for (const Bend& point : truth)
            expectNear("地面线上的点", Distance(point, shown), 0, threshold + 0.01);
    }

    TempFolder folder;
    ModalAnswers answers;
    Jq::HdmSimplifyDialog thinning{Jq::HdmSimplifyDialog::CrossSections};
    Jq::HdmSimplifyDialog profile{Jq::HdmSimplifyDialog::GroundLine};
    Jq::StationOffsetDialog offset;
    Jq::StationMatchDialog matching{Jq::StationMatchDialog::Pairing};
    const std::array<QDialog*, 3> dialogs{&thinning, &offset, &matching};
    QMap<QString, Ground> grounds;                       // as their files are
    std::map<const QDialog*, std::vector<Section>> made; // what its result is
};

TEST(SectionWalk, TheGroundStaysWhereItIs)
{
    TakeWalks<SectionDay>({.walks = 10, .steps = 20});
}

} // namespace
