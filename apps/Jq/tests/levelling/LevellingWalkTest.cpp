#include "Walk.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "levelling/Dl502BookDialog.h"
#include "levelling/ReverseLevelingDialog.h"
#include "levelling/ReverseLevelingWorkflow.h"
#include "levelling/TriangleHeightSingleDialog.h"

#include <QDoubleSpinBox>
#include <QLineEdit>
#include <gtest/gtest.h>

#include <numbers>

using namespace JqTest;

namespace {

/// Height differences between the benchmarks of a line.
using Line = std::vector<double>;

/// Lines are levelled, corrected, booked and simulated in dialogs that stay open. Each book must
/// hold the differences that its file had, and a book that he keeps stays as it is.
class LevellingDay : public Walk {
public:
    explicit LevellingDay(unsigned) : Walk(&answers)
    {
        JqShared::SetProgramDirectory(folder.path("Jq"));
        step("观测一条新线路", 3, [this] {
            current = {folder.path(QString("线%1.csv").arg(++lastLine)), oneIn(2)};
            note(current.roundTrip ? "往返" : "往测");
            level(2 + pick(3));
        });
        step("改正观测文件", 2, [this] {
            if (!current.path.isEmpty() && !current.simulated)
                level(lines.at(current.path).size());
        });
        step("选择观测文件", 4, [this] { chooseFile(); });
        step("生成手簿", 6, [this] { makeBook(); });
        step("由手簿反推观测数据", 2, [this] { simulate(); });
        step("三角高程：填写", 3, [this] { typeTriangle(); });
        step("三角高程：计算", 3, [this] { press(triangle, "计算"); });
    }
    ~LevellingDay() override { JqShared::SetProgramDirectory({}); }

private:
    struct File {
        QString path;
        bool roundTrip = false;
        bool simulated = false;
    };

    // What was observed

    void level(std::size_t sections)
    {
        Line line;
        QByteArray text;
        int shots = 0;
        const auto shoot = [&](const QByteArray& point, int side, double staff) {
            for (int i = 0; i < 2; ++i)
                text += QByteArray::number(++shots) + ',' + point + ",0,1," +
                        QByteArray::number(side) + ",30.00," + QByteArray::number(staff, 'f', 5) +
                        ",0,\n";
        };
        for (std::size_t i = 0; i < sections; ++i) {
            const auto turns = pick(3);
            double sum = 0;
            for (std::size_t k = 0; k <= turns; ++k) {
                const double rise = double(pick(2000)) / 1000 - 1;
                const auto from =
                    k == 0 ? "BM" + QByteArray::number(int(i) + 1) : QByteArray::number(int(k));
                const auto to = k == turns ? "BM" + QByteArray::number(int(i) + 2)
                                           : QByteArray::number(int(k) + 1);
                for (int run = 0; run <= current.roundTrip; ++run) {
                    shoot(from, 1, 1.5 + 0.1 * run + rise / 2);
                    shoot(to, 2, 1.5 + 0.1 * run - rise / 2);
                }
                sum += rise;
            }
            line.push_back(sum);
        }
        WriteBytes(current.path, text);
        lines[current.path] = line;
    }

    // The books

    QDialog& dialog() { return current.roundTrip ? static_cast<QDialog&>(both) : oneWay; }
    QLineEdit& input() { return *editor<QLineEdit>(dialog(), "DL502 原始数据:"); }

    void chooseFile()
    {
        if (current.path.isEmpty())
            return;
        note(current.path);
        if (oneIn(2))
            return input().setText(current.path);
        answers.choose(current.path);
        pressBeside(dialog(), "DL502 原始数据:");
    }

    void makeBook()
    {
        const auto source = lines.find(input().text());
        if (source == lines.end())
            return;
        const QString book = proposedBook();
        const bool existed = books.contains(book);
        kept = false;
        press(dialog(), "生成手簿");
        EXPECT_TRUE(existed || !kept) << "A needless question";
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
        const QString path = folder.path(QString("反推%1.csv").arg(++lastLine));
        for (auto* field : simulation.findChildren<QLineEdit*>())
            if (field->text().endsWith(".csv"))
                field->setText(path);
        press(simulation, "生成");
        ASSERT_TRUE(QFile::exists(path));
        current = {path, true, true};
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
            for (std::size_t i = 0; i < line.size(); ++i)
                expectNear(read.segments[i].fromName + "→" + read.segments[i].toName,
                           read.segments[i].heightDifference, line[i],
                           0.01); // simulated readings scatter
        }
    }

    TempFolder folder;
    ModalAnswers answers;
    Jq::Dl502BbffDialog both;
    Jq::Dl502OneWayBbffDialog oneWay;
    Jq::TriangleHeightSingleDialog triangle;
    File current;
    std::map<QString, Line> lines, books;
    int lastLine = 0;
    bool kept = false;
};

TEST(LevellingWalk, EachBookHoldsItsLinesHeights)
{
    TakeWalks<LevellingDay>({.walks = 20, .steps = 20});
}

} // namespace
