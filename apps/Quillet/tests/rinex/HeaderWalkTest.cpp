#include "rinex/RinexModifyDialog.h"

#include "Walk.h"

#include "DialogDriver.h"
#include "Errors.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "coordinates/GeodeticConversions.h"

#include <QCheckBox>
#include <QDateTime>
#include <QLineEdit>
#include <QTableWidget>
#include <gtest/gtest.h>

using namespace JqTest;

namespace {

using Place = JqDomain::UCoordinatePoint; // geocentric

double Distance(const Place& a, const Place& b)
{
    return std::hypot(a.x - b.x, a.y - b.y, a.z - b.z);
}

constexpr char PositionLabel[] = "APPROX POSITION XYZ";
constexpr int PositionLength = 42;

qsizetype PositionIn(const QByteArray& observations)
{
    return observations.lastIndexOf('\n', observations.indexOf(PositionLabel)) + 1;
}
Place PlaceIn(const QByteArray& observations)
{
    const auto numbers = observations.mid(PositionIn(observations), PositionLength);
    return {numbers.mid(0, 14).toDouble(), numbers.mid(14, 14).toDouble(),
            numbers.mid(28, 14).toDouble()};
}
QByteArray BeginOf(const QByteArray& observations)
{
    const auto end = observations.indexOf("TIME OF FIRST OBS");
    return observations.mid(observations.lastIndexOf('\n', end), 40);
}

/// Several clients' base files get their known positions in one window, and go beside the flights.
/// Their points and files have the same names. All files on disk are known byte by byte.
class HeaderDay : public Walk {
public:
    explicit HeaderDay(unsigned) : Walk(&answers)
    {
        JqShared::SetProgramDirectory(settings.path());
        for (int site = 0; site < 3; ++site)
            makeSite(site);
        openPoints(0);
        importFolder(0);
        addSteps();
    }
    ~HeaderDay() override { JqShared::SetProgramDirectory({}); }

private:
    struct Point {
        double latitude, longitude, height;
    };
    struct Original {
        int site;
        QString point; // on which the receiver stood
    };

    static QString siteFolder(int site) { return QString("客户%1/").arg(site + 1); }
    QString pointsFile(int site) const { return siteFolder(site) + "控制点.csv"; }

    // The clients' files

    void write(const QString& name, const QByteArray& bytes)
    {
        folder.write(name, bytes);
        disk[name] = bytes;
    }

    void makeSite(int site)
    {
        for (const char* name : {"K01", "K02"})
            points[site][name] = {31 + 0.1 * site + 0.01 * (name[2] - '0'), 117.3, 40. + 7 * site};
        writePoints(site);
        for (int day = 1; day <= 2; ++day)
            for (const auto& [name, point] : points[site].asKeyValueRange()) {
                // Short names, or long ones.
                const QString stem = siteFolder(site) + QString("第%1天/").arg(day) + name;
                const QString file =
                    stem + (day == 1 ? ".26o" : "00CHN_R_20261330130_01H_30S_MO.rnx");
                write(file, observationsOf(site, day, name));
                write(navigationOf(file), "navigation " + stem.toUtf8());
                originals[file] = {site, name};
            }
        for (const char* flight : {"1", "2"}) {
            const QString stem = siteFolder(site) + "航飞/" + flight + "/DJI_000";
            write(stem + flight + ".RTK", "raw " + stem.toUtf8());
            write(stem + "9.IMU", "inertial " + stem.toUtf8() + flight);
        }
    }

    static QString navigationOf(QString observations)
    {
        return observations.replace(".26o", ".26n").replace("30S_MO", "MN");
    }

    void writePoints(int site)
    {
        QByteArray text = "点号,纬度,经度,椭球高\n";
        for (const auto& [name, point] : points[site].asKeyValueRange())
            text += QString("%1,%2,%3,%4\n")
                        .arg(name)
                        .arg(point.latitude, 0, 'f', 9)
                        .arg(point.longitude, 0, 'f', 9)
                        .arg(point.height, 0, 'f', 4)
                        .toUtf8();
        write(pointsFile(site), text);
        QFile file(folder.path(pointsFile(site)));
        JqShared::Require(file.open(QIODevice::ReadWrite) &&
                              file.setFileTime(QDateTime::currentDateTime().addSecs(5 * ++saves),
                                               QFileDevice::FileModificationTime),
                          "no file time");
    }

    QByteArray observationsOf(int site, int day, const QString& name)
    {
        const auto line = [&](const QString& content, const char* label) {
            return content.toUtf8().leftJustified(60) + label + (site == 1 ? "\r\n" : "\n");
        };
        const Place place = placeOf(points[site][name], 0);
        const double rough = oneIn(6) ? 0 : 1; // some receivers write no position
        const QString marker = oneIn(4) ? QString("基准站") : oneIn(4) ? name.toLower() : name;
        return line("     3.04           OBSERVATION DATA    G", "RINEX VERSION / TYPE") +
               line(marker, "MARKER NAME") +
               line(QString::asprintf("%14.4f%14.4f%14.4f", rough * (place.x + 8),
                                      rough * (place.y - 9), rough * (place.z + 7)),
                    PositionLabel) +
               line(QString::asprintf("%14.4f%14.4f%14.4f", 1.5 + 0.01 * double(pick(20)), 0., 0.),
                    "ANTENNA: DELTA H/E/N") +
               line(QString::asprintf("  2026     5    %02d     1    %02d    0.0000000     GPS",
                                      day, site),
                    "TIME OF FIRST OBS") +
               line("", "END OF HEADER") +
               QString::asprintf("> 2026 05 %02d 01 %02d  0.0000000  0  1\nG05  2%d345678.%d23\n",
                                 day, site, day, name.back().digitValue())
                   .toUtf8();
    }

    static Place placeOf(const Point& point, double antennaHeight)
    {
        return JqAlgorithm::GeodeticToGeocentric(point.latitude, point.longitude,
                                                 point.height + antennaHeight);
    }

    // The steps

    void addSteps()
    {
        step("打开控制点文件", 2, [this] { openPoints(int(pick(3))); });
        step("导入文件夹", 2, [this] { importFolder(int(pick(3))); });
        step("清空，换下一个客户", 3, [this] {
            const int site = int(pick(3));
            press(window, "清空");
            placed.clear();
            openPoints(site);
            importFolder(site);
        });
        step("删除行", 1, [this] {
            if (files.currentRow() >= 0)
                placed.remove(chosenFile(files.currentRow()));
            press(window, "删除行");
        });
        step("改正点号", 5, [this] { typeName(); });
        step("改仪器高", 2, [this] {
            if (const int row = anyRow(); row >= 0)
                files.item(row, 4)->setText(any(QStringList{"1.562", "1.7 m", "2"}));
        });
        step("勾选或不勾选", 1, [this] {
            if (const int row = anyRow(); row >= 0)
                files.item(row, 0)->setCheckState(oneIn(3) ? Qt::Unchecked : Qt::Checked);
        });
        step("改正控制点文件", 2, [this] {
            const int site = int(pick(3));
            points[site][any(QStringList{"K01", "K02"})].height += 0.1;
            writePoints(site);
        });
        step("高程位置", 1, [this] {
            press(window, any(QStringList{"高程在控制点上", "高程在接收机相位中心"}));
        });
        step("设置输出文件夹", 1, [this] {
            QDir().mkpath(folder.path("输出"));
            answers.choose(folder.path("输出"));
            press(window, "设置输出文件夹");
        });
        step("修改观测基站坐标", 9, [this] { modify(); });
        step("分发", 4, [this] { distribute(); });
    }

    int anyRow() { return files.rowCount() > 0 ? int(pick(files.rowCount())) : -1; }

    void openPoints(int site)
    {
        note(siteFolder(site));
        answers.choose(folder.path(pointsFile(site)));
        press(window, "打开控制点文件");
        opened = site;
    }
    void importFolder(int site)
    {
        const QString day = siteFolder(site) + any(QStringList{"第1天", "第2天"});
        answers.choose(folder.path(day));
        press(window, "导入文件夹");
    }

    /// Mostly the right one.
    void typeName()
    {
        const int row = anyRow();
        if (row < 0)
            return;
        const Original& original = originalOf(row);
        files.item(row, 0)->setText(oneIn(5) ? any(QStringList{"K01", "K02", "K03"})
                                             : original.point);
        note(files.item(row, 7)->text() + "：" + files.item(row, 0)->text());
    }

    // What must come out

    QString shownFile(int row)
    {
        return QDir(folder.path()).relativeFilePath(files.item(row, 7)->text());
    }
    /// The file that was chosen. It may be a copy that an earlier run made of another day's file.
    QString chosenFile(int row)
    {
        const auto file =
            files.item(row, 7)->data(Qt::UserRole).value<JqDomain::RinexObservationInfo>();
        return QDir(folder.path()).relativeFilePath(QString::fromStdString(file.path));
    }
    QString sourceOf(int row) { return copies.value(chosenFile(row), chosenFile(row)); }
    const Original& originalOf(int row) { return originals.at(sourceOf(row)); }

    /// Nothing for a name that the open file hasn't.
    std::optional<Place> knownPlace(int row)
    {
        const QString name = files.item(row, 0)->text().trimmed().toUpper();
        if (!points[opened].contains(name))
            return {};
        const bool raised = button(window, "高程在接收机相位中心")->isChecked();
        const double antenna = files.item(row, 4)->text().remove(" m").toDouble();
        return placeOf(points[opened][name], raised ? antenna : 0);
    }

    void modify()
    {
        struct Item {
            QString chosen;
            Place place;
        };
        std::vector<Item> items;
        isMisplaced = false;
        for (int row = 0; row < files.rowCount(); ++row)
            if (const auto place = knownPlace(row);
                place && files.item(row, 0)->checkState() == Qt::Checked) {
                const QString chosen = chosenFile(row);
                items.push_back({chosen, *place});
                const Place rough = PlaceIn(disk[chosen]);
                const bool isKnown = rough.x != 0 || placed.contains(chosen);
                isMisplaced |=
                    isKnown && Distance(*place, rough.x != 0 ? rough : placed[chosen]) > 100;
            }
        const QString output = QDir(folder.path()).relativeFilePath(outputFolder());
        agreed = true;
        asked = false;
        const auto boxes = answers.boxes().size();
        press(window, "修改观测基站坐标");
        ASSERT_TRUE(waitUntil([&] { return answers.boxes().size() > boxes && isIdle(); }));
        if (items.empty() || !agreed)
            return;
        ASSERT_TRUE(waitUntil([&] { return answers.lastBox().text.contains("修改完成"); }));
        EXPECT_FALSE(isMisplaced && !asked) << "A wrong place without a question";
        for (const auto& [chosen, place] : items) {
            const QString source = copies.value(chosen, chosen);
            const QString copy = output + '/' + source.section('/', -1);
            if (chosen == copy || (disk.contains(copy) && copies.value(copy) != source))
                continue; // it would replace itself, or another file
            expectCopy(copy, source, place);
            copies[copy] = source;
            if (!placed.contains(chosen))
                placed.insert(chosen, place);
            const QString navigation = navigationOf(copy);
            if (!disk.contains(navigation))
                disk[navigation] = disk[navigationOf(source)];
        }
    }

    /// Takes the digits from the disk, after they were found right.
    void expectCopy(const QString& copy, const QString& source, const Place& place)
    {
        QByteArray bytes = folder.read(copy);
        expectNear(copy.toStdString(), Distance(PlaceIn(bytes), place), 0, 2e-4);
        disk[copy] = disk[source];
        disk[copy].replace(PositionIn(bytes), PositionLength,
                           bytes.mid(PositionIn(bytes), PositionLength));
    }

    QString outputFolder()
    {
        return groupBox(window, "Rinex基站观测文件").findChild<QLineEdit*>()->text();
    }
    bool isIdle() { return button(window, "添加文件")->isEnabled(); }

    void distribute()
    {
        const int row = files.currentRow();
        if (row < 0)
            return;
        const int site = originalOf(row).site;
        const QByteArray base = disk[shownFile(row)];
        const auto place = knownPlace(row);
        isMisplaced = !place || Distance(*place, PlaceIn(base)) > 1e-3;
        agreed = true;
        asked = false;
        const auto boxes = answers.boxes().size();
        answers.choose(folder.path(siteFolder(site) + "航飞"));
        press(window, "分发基站到激光雷达观测目录");
        EXPECT_EQ(asked, isMisplaced);
        if (!agreed)
            return;
        ASSERT_TRUE(waitUntil([&] { return answers.boxes().size() > boxes + asked && isIdle(); }));
        std::vector<QString> others;
        int served = 0;
        for (const char* flight : {"1", "2"}) {
            const QString stem = siteFolder(site) + "航飞/" + flight + "/DJI_000";
            const QString target = stem + flight + ".OBS";
            if (disk.contains(target) && BeginOf(disk[target]) != BeginOf(base)) {
                others.push_back(target);
            } else {
                disk[target] = base;
                ++served;
            }
            if (disk.contains(stem + "9.IMU"))
                disk[stem + flight + ".IMU"] = disk.take(stem + "9.IMU");
        }
        if (served == 0 && agreed)
            for (const QString& target : others)
                disk[target] = base;
    }

    bool agreesTo(const QString& question) override
    {
        const bool isAboutPlaces = question.contains("请核对点号") || question.contains("仍要分发");
        asked |= isAboutPlaces;
        EXPECT_TRUE(isMisplaced || !isAboutPlaces) << "A needless question";
        return agreed = Walk::agreesTo(question);
    }

    void check() override
    {
        const QStringList names = folder.files();
        EXPECT_EQ(names, disk.keys());
        for (const QString& name : names)
            EXPECT_TRUE(folder.read(name) == disk[name]) << name.toStdString();
        QSet<QString> listed;
        for (int row = 0; row < files.rowCount(); ++row) {
            const QString chosen = chosenFile(row), original = sourceOf(row);
            const bool isItsCopy =
                chosen.startsWith(original.section('/', 0, -2) + "/modifyRinex/");
            EXPECT_FALSE(listed.contains(chosen) || isItsCopy) << "twice: " << chosen.toStdString();
            listed << chosen;
            const Place place = PlaceIn(disk[shownFile(row)]);
            const auto [latitude, longitude, height] =
                JqAlgorithm::CartesianToGeodetic({place.x, place.y, place.z});
            expectNear("椭球高", files.item(row, 3)->text().toDouble(), height, 1e-3);
        }
    }

    TempFolder folder, settings;
    ModalAnswers answers;
    Quillet::RinexModifyDialog window;
    QTableWidget& files = *editor<QTableWidget>(window, "Rinex基站观测文件");
    std::array<QMap<QString, Point>, 3> points; // of each client, as the file has them
    QMap<QString, QByteArray> disk;             // every file, by its path in the folder
    std::map<QString, Original> originals;
    QMap<QString, QString> copies; // and what they were made of
    QMap<QString, Place> placed;   // originals in the table, where they were put first
    int opened = 0, saves = 0;
    bool isMisplaced = false, asked = false, agreed = true;
};

TEST(HeaderWalk, EveryHeaderSaysWhereItsReceiverStood)
{
    TakeWalks<HeaderDay>({.walks = 8, .steps = 20});
}

} // namespace
