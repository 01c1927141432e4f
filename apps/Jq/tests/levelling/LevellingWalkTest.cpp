#include "Walk.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "levelling/Dl502BookDialog.h"
#include "levelling/F3ToExcelDialog.h"
#include "levelling/ReverseLevelingDialog.h"
#include "levelling/ReverseLevelingWorkflow.h"
#include "levelling/TriangleHeightSingleDialog.h"
#include "levelling/TriangleHeightWorkflow.h"

#include <QDoubleSpinBox>
#include <QLineEdit>
#include <gtest/gtest.h>

#include <numbers>

using namespace JqTest;

namespace {

/// Height differences between the benchmarks of a line.
using Line = std::vector<double>;

/// Lines are levelled, also with a total station, corrected, booked and simulated in dialogs that
/// stay open. Each book must hold the differences that its file had, and a book that he keeps stays
/// as it is.
class LevellingDay : public Walk {
public:
    explicit LevellingDay(unsigned) : Walk(&answers)
    {
        JqShared::SetProgramDirectory(folder.path("Jq"));
        editor<QDoubleSpinBox>(triangle, "斜距:")->setValue(100);
        step("观测一条新线路", 3, [this] {
            current = {folder.path(QString("线%1.csv").arg(++lastLine)), Kind(pick(4))};
            note(dialog().windowTitle());
            observe(2 + pick(3));
            chooseFile();
        });
        step("改正观测文件，重做手簿", 3, [this] {
            if (current.path.isEmpty() || current.simulated)
                return;
            observe(lines.at(current.path).size());
            input().setText(current.path);
            makeBook();
        });
        step("F3设站转HVS", 1, [this] { convert(); });
        step("选择观测文件", 4, [this] { chooseFile(); });
        step("生成手簿", 6, [this] { makeBook(); });
        step("由手簿反推观测数据", 2, [this] { simulate(); });
        step("三角高程：填写", 3, [this] { typeTriangle(); });
        step("三角高程：计算", 3, [this] { press(triangle, "计算"); });
    }
    ~LevellingDay() override { JqShared::SetProgramDirectory({}); }

private:
    static constexpr char Simulated[] = "反推";
    enum Kind { OneWay, RoundTrip, Gt3, Hvs };
    struct File {
        QString path;
        Kind kind = OneWay;
        bool simulated = false;
    };
    struct SetUp {
        QByteArray back, fore;
        double rise = 0;
    };

    // What was observed

    void observe(std::size_t sections)
    {
        Line line;
        std::vector<SetUp> setUps;
        for (std::size_t i = 0; i < sections; ++i) {
            const auto turns = pick(3);
            line.push_back(0);
            for (std::size_t k = 0; k <= turns; ++k) {
                const double rise = double(pick(2000)) / 1000 - 1;
                setUps.push_back(
                    {k == 0 ? "BM" + QByteArray::number(int(i) + 1) : QByteArray::number(int(k)),
                     k == turns ? "BM" + QByteArray::number(int(i) + 2)
                                : QByteArray::number(int(k) + 1),
                     rise});
                line.back() += rise;
                if (oneIn(15)) { // the first time something was wrong
                    setUps.push_back(setUps.back());
                    setUps.rbegin()[1].rise += 0.05;
                }
            }
        }
        const auto isRepeated = [](const SetUp& one, const SetUp& next) {
            return one.back == next.back;
        };
        isRemarkable[current.path] = std::ranges::adjacent_find(setUps, isRepeated) != setUps.end();
        WriteBytes(current.path, current.kind < Gt3 ? levelled(setUps) : sighted(setUps));
        lines[current.path] = line;
    }

    QByteArray levelled(const std::vector<SetUp>& setUps) const
    {
        QByteArray text;
        int shots = 0;
        const auto shoot = [&](const QByteArray& point, int side, double staff) {
            for (int i = 0; i < 2; ++i)
                text += QByteArray::number(++shots) + ',' + point + ",0,1," +
                        QByteArray::number(side) + ",30.00," + QByteArray::number(staff, 'f', 5) +
                        ",0,\n";
        };
        for (const auto& [back, fore, rise] : setUps)
            for (int run = 0; run <= (current.kind == RoundTrip); ++run) {
                shoot(back, 1, 1.5 + 0.1 * run + rise / 2);
                shoot(fore, 2, 1.5 + 0.1 * run - rise / 2);
            }
        return text;
    }

    /// Two rounds on both faces to each prism, with an instrument that has an index error.
    QByteArray sighted(const std::vector<SetUp>& setUps)
    {
        const double indexError = double(pick(21)) - 10;
        QByteArray text;
        const auto shoot = [&](const QByteArray& point, double height) {
            const double distance = 20 + double(pick(130)), prism = 1.2 + 0.1 * double(pick(9));
            const double bend = 0.8 * distance * distance / (2 * 6378137);
            const double up = height + prism - bend;
            const double zenith = std::atan2(distance, up) * 180 / std::numbers::pi;
            for (const double angle : {zenith, 360 - zenith, zenith, 360 - zenith})
                text += shotLine(point, std::round(angle * 3600 + indexError),
                                 std::hypot(distance, up), prism);
        };
        for (int station = 1; const auto& [back, fore, rise] : setUps) {
            const double level = double(pick(4000)) / 1000 - 2; // of the back point
            text += stationLine(station++, back);
            shoot(back, level);
            shoot(fore, level + rise);
            if (oneIn(20)) {
                shoot("T1", level); // beside the line
                isRemarkable[current.path] = true;
            }
        }
        return current.kind == Hvs ? text : "\x02" + text + "0000\x03\r";
    }
    QByteArray stationLine(int station, const QByteArray& back) const
    {
        const QByteArray name = "Z" + QByteArray::number(station);
        return current.kind == Hvs ? "STATION," + name + ",1.5," + back + ",110,0,90,50,1.5\r\n"
                                   : "*#" + name + "_,1.500_*-" + back + "_,1.500_+" + back +
                                         "_ ?+00050000m0900000+0000000d+00050000t_*110_,1.500_";
    }
    QByteArray shotLine(const QByteArray& point, double seconds, double slope, double prism) const
    {
        const int angle = int(seconds); // as 0883009
        const int packed = angle / 3600 * 10000 + angle / 60 % 60 * 100 + angle % 60;
        if (current.kind == Hvs)
            return point +
                   QString::asprintf(",108,0,%.4f,%.3f,%.3f\r\n", packed / 1e4, slope, prism)
                       .toUtf8();
        return '+' + point +
               QString::asprintf("_ ?+%08.0fm%07d+0000000d+00000000t_*108_,%.3f_", slope * 1000,
                                 packed, prism)
                   .toUtf8();
    }

    void convert()
    {
        if (current.kind != Gt3)
            return;
        const QString path = folder.path(QString("线%1.HVS").arg(++lastLine));
        const auto result = JqWorkflow::TriangleHeightWorkflow::ConvertGt3ToHvs(
            {current.path.toStdString(), path.toStdString()});
        EXPECT_TRUE(result.success && result.warnings.empty()) << result.message;
        lines[path] = lines[current.path];
        isRemarkable[path] = isRemarkable[current.path];
        current = {path, Hvs};
    }

    // The books

    QDialog& dialog() { return *dialogs[current.kind]; }
    const char* inputLabel() const
    {
        return current.kind == Hvs   ? "HVS原始文件:"
               : current.kind == Gt3 ? "GT3 原始数据:"
                                     : "DL502 原始数据:";
    }
    QLineEdit& input() { return *editor<QLineEdit>(dialog(), inputLabel()); }

    void chooseFile()
    {
        if (current.path.isEmpty())
            return;
        note(current.path);
        if (oneIn(2))
            return input().setText(current.path);
        answers.choose(current.path);
        pressBeside(dialog(), inputLabel());
    }

    void makeBook()
    {
        const auto source = lines.find(input().text());
        if (source == lines.end())
            return;
        const QString book = proposedBook();
        EXPECT_TRUE(book.contains(QFileInfo(source->first).baseName())) << book.toStdString();
        const bool existed = books.contains(book);
        kept = false;
        press(dialog(), "生成手簿");
        EXPECT_TRUE(existed || !kept) << "A needless question";
        const QString said = answers.lastBox().text;
        EXPECT_TRUE(kept ||
                    (said.contains("核实") || said.contains("重测")) == isRemarkable[source->first])
            << said.toStdString();
        if (!kept)
            books[book] = source->second;
    }
    QString proposedBook()
    {
        for (const auto* field : dialog().findChildren<QLineEdit*>())
            if (field->text().endsWith(".xlsx"))
                return field->text();
        ADD_FAILURE() << "no book is proposed";
        return {};
    }

    void simulate()
    {
        if (books.empty())
            return;
        const auto& [book, line] = *std::next(books.begin(), long(pick(books.size())));
        note(book);
        Jq::ReverseLevelingDialog simulation;
        answers.choose(book);
        press(simulation, "从HVS手簿导入...");
        const QString path = folder.path(Simulated + QString("%1.csv").arg(++lastLine));
        for (auto* field : simulation.findChildren<QLineEdit*>())
            if (field->text().endsWith(".csv"))
                field->setText(path);
        press(simulation, "生成");
        ASSERT_TRUE(QFile::exists(path));
        current = {path, RoundTrip, true};
        lines[path] = line;
    }

    // A single point

    void typeTriangle()
    {
        if (oneIn(2))
            editor<QLineEdit>(triangle, "天顶距:")
                ->setText(any(QStringList{"90:00:00", "88:30:00", "95.25", "x"}));
        else
            editor<QDoubleSpinBox>(triangle, any(QStringList{"斜距:", "仪器高:", "棱镜高:"}))
                ->setValue(any(std::array{1.5, 1.62, 120.5}));
    }

    void checkTriangle()
    {
        const QString shown = editor<QLineEdit>(triangle, "高差 (m):")->text();
        if (shown.isEmpty())
            return;
        const auto length = [this](const char* label) {
            return editor<QDoubleSpinBox>(triangle, label)->value();
        };
        const auto parts = editor<QLineEdit>(triangle, "天顶距:")->text().split(':');
        const double zenith =
            (parts[0].toDouble() + parts.value(1).toDouble() / 60) * std::numbers::pi / 180;
        const double slope = length("斜距:"), flat = slope * std::sin(zenith);
        const double bend = (1 - 0.14) * flat * flat / (2 * 6378137); // of the earth and the light
        expectNear("三角高差", shown.toDouble(),
                   slope * std::cos(zenith) + bend + length("仪器高:") - length("棱镜高:"), 1e-4);
    }

    bool agreesTo(const QString& question) override
    {
        kept = !Walk::agreesTo(question);
        return !kept;
    }

    void check() override
    {
        checkTriangle();
        for (const auto& [book, line] : books) {
            const auto read =
                JqWorkflow::ReverseLevelingWorkflow::ImportSegments(book.toStdString());
            ASSERT_TRUE(read.success) << read.message;
            ASSERT_EQ(read.segments.size(), line.size());
            const double tolerance = book.contains(Simulated) ? 0.01 : 0.003; // those scatter
            for (std::size_t i = 0; i < line.size(); ++i)
                expectNear(read.segments[i].fromName + "→" + read.segments[i].toName,
                           read.segments[i].heightDifference, line[i], tolerance);
        }
    }

    TempFolder folder;
    ModalAnswers answers;
    Jq::Dl502BbffDialog both;
    Jq::Dl502OneWayBbffDialog oneWay;
    Jq::F3ToExcelDialog gt3{Jq::F3ToExcelDialog::Gt3}, hvs{Jq::F3ToExcelDialog::Hvs};
    const std::array<QDialog*, 4> dialogs{&oneWay, &both, &gt3, &hvs};
    Jq::TriangleHeightSingleDialog triangle;
    File current;
    std::map<QString, Line> lines, books;
    std::map<QString, bool> isRemarkable; // a file, for set-ups measured again and points beside
    int lastLine = 0;
    bool kept = false;
};

TEST(LevellingWalk, EachBookHoldsItsLinesHeights)
{
    TakeWalks<LevellingDay>({.walks = 20, .steps = 20, .firstDay = 26});
}

} // namespace
