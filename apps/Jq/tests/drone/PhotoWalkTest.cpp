#include "Walk.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "app/ProgramFolders.h"
#include "coordinates/GaussKrugerProjector.h"
#include "drone/DjiPhotoResultWidget.h"
#include "drone/OfficeCard.h"

#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QTableView>
#include <gtest/gtest.h>

using namespace JqTest;

namespace {

/// Memory cards come and are tidied up, trajectories are solved again, T47 files come and go, and
/// in between positions are computed and exported. Each photo must get its own place, in the
/// system that stands above it, or none.
class PhotoDay : public Walk {
public:
    explicit PhotoDay(unsigned day) : Walk(&answers), nextCard(day * 100)
    {
        JqShared::SetProgramDirectory(folder.path());
        QObject::connect(&page, &Jq::DjiPhotoResultWidget::logError, &page,
                         [this](const QString& text) { errors << text; });
        for (const T47File& file : t47Files)
            folder.write(file.name, file.text());
        choose(takeCard());
        addSteps();
    }
    ~PhotoDay() override { JqShared::SetProgramDirectory({}); }

private:
    struct T47File {
        QString name = {};
        double meridian = 0, north = 0, east = 0;
        double anomaly = 0; // none: heights stay as they are

        QByteArray text() const
        {
            return QString("[T47]\nFormatVersion=3\nModel=4\nCentralMeridian=\"%1:00:"
                           "00.00000E\"\n[parameters4]\nCX=%2\nCY=%3\nKm=1\n%4")
                .arg(int(meridian))
                .arg(north)
                .arg(east)
                .arg(anomaly == 0 ? "" : QString("[parametersH]\nType=0\na=%1\n").arg(anomaly))
                .toUtf8();
        }
    };
    /// What takes part, as it is shown.
    struct Inputs {
        QStringList pos, mrk;
        QString t47;
        bool readsAngles = true;
        bool operator==(const Inputs&) const = default;
    };
    struct Place {
        double north = 0, east = 0, height = 0; // or latitude, longitude
        QString code = {};                      // of the solution
    };

    void addSteps()
    {
        step("拷入另一张存储卡", 2, [this] { choose(takeCard()); });
        step("选用存储卡", 2, [this] { choose(*cards[pick(cards.size())]); });
        step("再加一张存储卡", 2, [this] { add(*cards[pick(cards.size())]); });
        step("整理照片", 5, [this] {
            note(cards[pick(cards.size())]->tidy([this](auto count) { return pick(count); }));
        });
        step("换基站坐标，重算轨迹", 2, [this] { solveAgain(); });
        step("加载 T47", 3, [this] {
            answers.choose(folder.path(any(std::array{t47Files[0].name, t47Files[1].name})));
            press(page, "加载...");
        });
        step("取消加载", 1, [this] { press(page, "取消加载"); });
        step("姿态角", 1, [this] { press(page, "从JPG照片读取云台姿态角(Yaw/Pitch/Roll)"); });
        step("删除一个文件", 1, [this] {
            const char* group = any(std::array{"POS成果文件", "MRK文件列表"});
            if (QString(group).startsWith("MRK") && std::ranges::any_of(cards, AreTwinsMixed))
                return; // nothing would tell the other one's photos
            auto& entries = list(group);
            entries.setCurrentRow(int(pick(std::max(1, entries.count()))));
            press(groupBox(page, group), "删除选中");
        });
        step("计算", 9, [this] { compute(); });
        step("计算，中途停止", 1, [this] {
            press(page, "开始计算");
            press(page, "停止计算");
            finish();
        });
        step("导出", 3, [this] { exportRows(); });
    }

    // The cards

    /// One route was flown twice at the same pace, and the photos lie in one folder.
    static bool AreTwinsMixed(const std::unique_ptr<OfficeCard>& card)
    {
        const CardHabits& habits = card->habits;
        return habits.flights > 1 && habits.isSameRoute && habits.isOneFolder;
    }

    OfficeCard& takeCard()
    {
        const auto hour = 1 + cards.size() % 12;
        cards.push_back(std::make_unique<OfficeCard>(nextCard++, 3600. * double(hour)));
        solutions[cards.back().get()] = {};
        return *cards.back();
    }

    QListWidget& list(const char* group)
    {
        return *groupBox(page, group).findChild<QListWidget*>();
    }

    void choose(OfficeCard& card)
    {
        for (const char* group : {"POS成果文件", "MRK文件列表"}) {
            list(group).selectAll();
            press(groupBox(page, group), "删除选中");
        }
        add(card);
    }
    void add(OfficeCard& card)
    {
        note("卡" +
             QString::number(std::ranges::find(cards, &card, &std::unique_ptr<OfficeCard>::get) -
                             cards.begin() + 1));
        for (const char* group : {"POS成果文件", "MRK文件列表"}) {
            answers.choose(card.folder.path());
            press(groupBox(page, group), "导入目录...");
        }
    }

    void solveAgain()
    {
        OfficeCard& card = *cards[pick(cards.size())];
        const double from = std::floor(card.card.flights[0].exposures[5].second);
        auto& solution = solutions[&card] = {any(std::array{0., 2., 300.}), from, from + 10,
                                             any(QStringList{"固定", "浮动", "单点", ""}).toUtf8()};
        for (const auto& flight : card.card.flights)
            card.folder.write(flight.name + ".txt", SimulatedCard::posFileOf(flight, solution));
    }

    // The run

    Inputs inputs()
    {
        const auto entries = [&](const char* group) {
            QStringList texts;
            for (int i = 0; i < list(group).count(); ++i)
                texts << list(group).item(i)->text();
            return texts;
        };
        return {entries("POS成果文件"), entries("MRK文件列表"),
                editor<QLineEdit>(page, "T47参数（可选）")->text(),
                button(page, "从JPG照片读取云台姿态角(Yaw/Pitch/Roll)")->isChecked()};
    }

    void finish()
    {
        if (button(page, "开始计算")->isEnabled())
            return; // without a file there was no run
        ASSERT_TRUE(waitUntil([this] { return button(page, "开始计算")->isEnabled(); }));
        computed = inputs();
        truth.clear();
        for (const auto& card : cards)
            for (const auto& [path, second] : card->photos.asKeyValueRange())
                truth[path] = placeOf(*card, second);
    }

    void compute()
    {
        errors.clear();
        press(page, "开始计算");
        finish();
        const bool canRun = !inputs().pos.isEmpty() && !inputs().mrk.isEmpty();
        EXPECT_TRUE(!canRun || showsText(page, "校验失败") != areFlightsSolved())
            << errors.join('\n').toStdString();
        if (button(page, "导出CSV...")->isEnabled())
            checkCompleteness();
    }

    /// Whether each flight has a trajectory with its name, and no other of that name.
    bool areFlightsSolved()
    {
        const auto namesOf = [](const QStringList& paths) {
            QStringList names;
            for (const QString& path : paths)
                names << QFileInfo(path).completeBaseName();
            return names;
        };
        const QStringList solved = namesOf(computed.pos), flown = namesOf(computed.mrk);
        return std::ranges::all_of(flown, [&](const QString& flight) {
            return solved.count(flight) == 1 && flown.count(flight) == 1;
        });
    }

    Place placeOf(const OfficeCard& card, double second)
    {
        const auto antenna = card.placeAt(second);
        const auto& solution = solutions[&card];
        const double latitude =
            antenna.latitude + solution.northError / SimulatedCard::MetresPerDegree;
        const QByteArray before = solution.at(std::floor(second)),
                         after = solution.at(std::floor(second) + 1);
        const bool isLost = before.isEmpty() || after.isEmpty();
        const QString code = isLost                                ? "-1"
                             : before == "浮动" || after == "浮动" ? "0"
                             : before == after && after == "固定"  ? "1"
                                                                   : "-1";
        const double height = second - 0.25;
        const auto file = std::ranges::find_if(t47Files, [this](const T47File& each) {
            return folder.path(each.name) == computed.t47;
        });
        if (file == t47Files.end())
            return {latitude, antenna.longitude, height, code};
        const auto plane = JqAlgorithm::GaussKrugerForward(
            {latitude, antenna.longitude, 0},
            JqDomain::MakeGaussProjectionSettings(file->meridian, 0));
        return {plane.x + file->north, plane.y + file->east, height + file->anomaly, code};
    }

    // The checks

    QAbstractItemModel& table() { return *page.findChild<QTableView*>()->model(); }
    QString cell(int row, int column) { return table().index(row, column).data().toString(); }

    bool hasPlace(int row) { return cell(row, 3) != "0.0000"; }

    void checkPlace(const QString& path, double first, double second, double height)
    {
        ASSERT_TRUE(truth.contains(path)) << path.toStdString();
        const Place& place = truth[path];
        const std::string name = QFileInfo(path).fileName().toStdString();
        const bool geodetic = computed.t47.isEmpty();
        const double unit = geodetic ? SimulatedCard::MetresPerDegree : 1;
        expectNear(name + " 高", height, place.height, 0.002);
        expectNear(name + " 北", (geodetic ? first : second) * unit, place.north * unit, 0.01);
        expectNear(name + " 东", (geodetic ? second : first) * unit, place.east * unit, 0.01);
    }

    void check() override
    {
        const bool hasAnomaly = computed.t47.endsWith(t47Files[0].name);
        for (int row = 0; row < table().rowCount(); ++row) {
            EXPECT_EQ(cell(row, 9), truth[cell(row, 0)].code) << cell(row, 0).toStdString();
            if (hasPlace(row))
                checkPlace(cell(row, 0), cell(row, 1).toDouble(), cell(row, 2).toDouble(),
                           cell(row, 3).toDouble());
        }
        if (table().rowCount() > 0) {
            const auto header = [this](int column) {
                return table().headerData(column, Qt::Horizontal).toString();
            };
            EXPECT_EQ(header(1), computed.t47.isEmpty() ? "纬度(Lat)" : "Y坐标(东)");
            EXPECT_EQ(header(3), hasAnomaly ? "Z(高程)" : "椭球高(H)");
        }
        EXPECT_TRUE(!button(page, "导出CSV...")->isEnabled() || inputs() == computed)
            << "Another input's result can be exported";
    }

    void checkCompleteness()
    {
        int expected = 0;
        bool isFarOff = false;
        for (int row = 0; row < table().rowCount(); ++row)
            for (const auto& card : cards)
                isFarOff |= hasPlace(row) && card->photos.contains(cell(row, 0)) &&
                            card->habits.hasPlaces && solutions[card.get()].northError > 100;
        EXPECT_EQ(showsText(page, "张照片的位置可疑"), isFarOff);
        for (const auto& card : cards) {
            const CardHabits& habits = card->habits;
            if (!card->tellsByPlaces() ||
                computed.mrk.filter(card->folder.path()).size() < habits.flights)
                continue;
            const auto unnumbered = card->photos.keys().filter(OfficeCard::Overview).size();
            const int lost = habits.flights * habits.lost() * habits.lenses;
            expected += int(card->photos.size() - unnumbered) - 2 * lost;
        }
        EXPECT_GE(table().rowCount(), expected) << errors.join('\n').toStdString();
    }

    void exportRows()
    {
        const QString path = folder.path("照片.csv");
        QFile::remove(path);
        answers.choose(path);
        press(page, "导出CSV...");
        auto lines = ReadBytes(path).split('\n');
        lines.removeLast();
        EXPECT_EQ(lines.size(), table().rowCount());
        for (const QByteArray& line : lines) {
            const auto cells = line.trimmed().split(',');
            if (cells.last() != "-1")
                checkPlace(QString::fromUtf8(cells[0]), cells[1].toDouble(), cells[2].toDouble(),
                           cells[3].toDouble());
        }
    }

    bool agreesTo(const QString& question) override
    {
        ADD_FAILURE() << "A needless question: " << question.toStdString();
        return true;
    }

    const std::array<T47File, 2> t47Files{T47File{"王庄.T47", 114, -3000000, 100, 14.25},
                                          T47File{"李村.T47", 117, 0, 0}};
    TempFolder folder;
    ModalAnswers answers;
    Jq::DjiPhotoResultWidget page;
    std::vector<std::unique_ptr<OfficeCard>> cards;
    std::map<const OfficeCard*, SimulatedCard::Solution> solutions;
    unsigned nextCard;
    Inputs computed;
    QMap<QString, Place> truth;
    QStringList errors;
};

TEST(PhotoWalk, EachPhotoGetsItsOwnPlace)
{
    TakeWalks<PhotoDay>({.walks = 10, .steps = 15});
}

} // namespace
