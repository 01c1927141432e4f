#include "Walk.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "app/ProgramFolders.h"
#include "coordinates/OwnConversion.h"
#include "drone/OfficeCard.h"
#include "files/CsvFields.h"
#include "files/TextFile.h"
#include "hub/HubWindow.h"
#include "tables/Workbook.h"

#include <QComboBox>
#include <QLineEdit>
#include <QRegularExpression>
#include <gtest/gtest.h>

using namespace JqTest;

namespace {

/// Tables of known points, written as people write them, go to the field controllers and onto maps,
/// get their angles rewritten and come back. Each number must arrive at its point.
class ToolsDay : public Walk {
public:
    explicit ToolsDay(unsigned day) : Walk(&answers), site(day % 5 ? 90 + day % 40 : -70), card(day)
    {
        JqShared::SetProgramDirectory(folder.path());
        writeTable();
        step("另一张点表", 3, [this] { writeTable(); });
        step("批量经纬度格式转换", 3, [this] { rewriteAngles(); });
        step("标准2000和施工展点", 3, [this] { exportStakeout(); });
        step("参数点对（华测CGO）", 2, [this] { exportPairs(true); });
        step("控制点对（华测RTK）", 2, [this] { exportPairs(false); });
        step("转KML", 2, [this] { exportLabels(); });
        step("度分秒转换", 2, [this] { convertOne(); });
        step("所有架次照片生成KML", 1, [this] { drawFlights(); });
    }
    ~ToolsDay() override { JqShared::SetProgramDirectory({}); }

private:
    static constexpr double Metres = SimulatedCard::MetresPerDegree;
    enum Notation { Decimal, Colons, Packed, Symbols };

    struct Point {
        QString name;
        int latitude = 0, longitude = 0; // hundredths of a second
        double height = 0;
        std::optional<double> north = {}, east = {}, known = {};
    };

    // Angles

    static double degrees(int hundredths) { return hundredths / 360000.; }

    static QString written(int hundredths, Notation notation, const char* letters)
    {
        if (notation == Decimal)
            return QString::number(degrees(hundredths), 'f', 12);
        const int rest = std::abs(hundredths);
        const int whole = rest / 360000, minutes = rest / 6000 % 60;
        const double seconds = rest % 6000 / 100.;
        const QString sign = hundredths < 0 && notation != Colons ? "-" : "";
        switch (notation) {
        case Colons:
            return QString::asprintf("%d:%02d:%05.2f", whole, minutes, seconds) +
                   letters[hundredths < 0];
        case Packed:
            return sign + QString::asprintf("%d.%02d%04d", whole, minutes, rest % 6000);
        default:
            return sign + QString::asprintf("%d°%02d′%05.2f″", whole, minutes, seconds);
        }
    }

    static double read(const QString& text, Notation notation)
    {
        const bool isNegative = text.startsWith('-') || text.endsWith('S') || text.endsWith('W');
        static const QRegularExpression others("[^0-9.]+");
        QStringList fields = text.split(others, Qt::SkipEmptyParts);
        if (notation == Packed) {
            const QString digits = fields.value(0).section('.', 1);
            fields = {fields.value(0).section('.', 0, 0), digits.left(2),
                      digits.mid(2).insert(2, '.')};
        }
        const double size = fields.value(0).toDouble() + fields.value(1).toDouble() / 60 +
                            fields.value(2).toDouble() / 3600;
        return isNegative ? -size : size;
    }

    void expectPlace(const Point& point, double latitude, double longitude)
    {
        const std::string name = point.name.toStdString();
        expectNear(name + " 纬度", latitude * Metres, degrees(point.latitude) * Metres, 0.002);
        expectNear(name + " 经度", longitude * Metres, degrees(point.longitude) * Metres, 0.002);
    }

    // The table

    void drawPoints()
    {
        static const QStringList names{"北山", "GPS 02",  "K,1", "A&B",
                                       "007",  "Ⅱ王庄-1", "S3",  "N1"};
        points.clear();
        const int sign = site < 0 ? -1 : 1;
        for (const QString& name : names) {
            const auto metres = [&] { return double(pick(9'000'000)) / 1000; };
            points.push_back({name, sign * int(31 * 360000 + pick(100'000)),
                              site * 360000 + int(pick(100'000)), metres() / 10});
            if (!oneIn(4))
                points.back().north = metres(), points.back().east = metres();
            if (!oneIn(4))
                points.back().known = metres() / 10;
        }
    }

    QStringList cellsOf(const Point& point, Notation notation)
    {
        const auto text = [](std::optional<double> value) {
            return value ? QString::number(*value, 'f', 4) : QString();
        };
        return {point.name,
                written(point.latitude, notation, "NS"),
                written(point.longitude, notation, "EW"),
                text(point.height),
                text(point.north),
                text(point.east),
                text(point.known)};
    }

    void writeTable()
    {
        const QString form = any(QStringList{"点.csv", "点GBK.csv", "点.xlsx", "点GBK.txt"});
        const bool hasTabs = form.endsWith("txt");
        drawPoints();
        if (hasTabs) // a comma would separate
            std::erase_if(points, [](const Point& point) { return point.name.contains(','); });
        const auto notation = std::array{Decimal, Colons, Symbols}[pick(3)];
        QList<QStringList> rows;
        if (hasTabs || !oneIn(3)) // without one full line they may only align
            rows << QStringList{"点名", "纬度B", "经度L", "高程H", "北坐标x", "东坐标y", "高程h"};
        for (const Point& point : points)
            rows << cellsOf(point, notation);
        if (rows[0][0] == "点名" && oneIn(4))
            for (int row = 0; row < rows.size(); ++row)
                rows[row].prepend(row == 0 ? "序号" : QString::number(row));
        if (oneIn(4))
            rows.prepend({"某工程控制点成果"});
        table = folder.path(form);
        if (form.endsWith("xlsx"))
            return saveWorkbook(rows);
        QString text;
        for (const QStringList& row : rows)
            text += (hasTabs ? row.join('\t') : JqIO::JoinCsvLine(row)) + "\r\n";
        folder.write(form, form.contains("GBK") ? JqIO::EncodeGbk(text) : text.toUtf8());
    }

    /// Numbers as numbers, as they are when somebody types them.
    void saveWorkbook(const QList<QStringList>& rows)
    {
        JqIO::Workbook book;
        JqIO::Worksheet& sheet = book.AddSheet();
        for (int row = 0; row < rows.size(); ++row)
            for (int column = 0; column < rows[row].size(); ++column) {
                bool isNumber = false;
                const QString& cell = rows[row][column];
                const double number = cell.toDouble(&isNumber);
                if (isNumber && !cell.startsWith("00")) // that is a name
                    sheet.WriteNumber(row + 1, column + 1, number);
                else
                    sheet.WriteText(row + 1, column + 1, cell);
            }
        EXPECT_TRUE(book.Save(table));
    }

    // The tools

    QByteArray exported(const char* tool, const char* suffix)
    {
        const QString path = folder.path(QString("out.") + suffix);
        QFile::remove(path);
        answers.choose(table).choose(path);
        trigger(hub, tool);
        return QFileInfo::exists(path) ? ReadBytes(path) : QByteArray();
    }

    void expectLocal(const Point& point, double north, double east, double height)
    {
        const std::string name = point.name.toStdString();
        expectNear(name + " x", north, point.north.value_or(0), 0.0001);
        expectNear(name + " y", east, point.east.value_or(0), 0.0001);
        expectNear(name + " h", height, point.known.value_or(0), 0.0001);
    }

    void exportStakeout()
    {
        const auto lines = QString(exported("control_point_stakeout_export", "dat"))
                               .split("\r\n", Qt::SkipEmptyParts);
        ASSERT_EQ(lines.size(), std::ssize(points) * 2);
        static const QRegularExpression shown("中央子午线：(-?\\d+)度");
        const double meridian = shown.match(answers.lastBox().text).captured(1).toDouble();
        EXPECT_NEAR(meridian, site + 0.14, 1.64) << "not the nearest";
        for (int i = 0; const Point& point : points) {
            const auto local = lines[i++].split(','), national = lines[i++].split(',');
            const QString name = QString(point.name).replace(',', '_');
            EXPECT_EQ(local[1], name);
            EXPECT_EQ(national[1], name + "-2000");
            expectLocal(point, local[3].toDouble(), local[2].toDouble(), local[4].toDouble());
            const auto plane = own.changed(
                JqDomain::CoordinateKind::Geodetic, JqDomain::CoordinateKind::Plane, {meridian},
                {degrees(point.latitude), degrees(point.longitude), point.height});
            expectNear(name.toStdString() + " N", national[3].toDouble(), plane.x, 0.001);
            expectNear(name.toStdString() + " E", national[2].toDouble(), plane.y, 0.001);
            expectNear(name.toStdString() + " H", national[4].toDouble(), point.height, 0.0001);
        }
    }

    void exportPairs(bool forOffice)
    {
        const QByteArray file = forOffice ? exported("huace_cgo_point_pair", "xml")
                                          : exported("huace_rtk_control_point_pair", "loc");
        const QString text = forOffice ? QString(file) : JqIO::DecodeGbk(file);
        const auto records = text.split(forOffice ? "<info " : "<record ").mid(1);
        ASSERT_EQ(records.size(), std::ssize(points));
        for (int i = 0; const Point& point : points) {
            const QString& record = records[i++];
            const auto value = [&](const QString& officeName, const QString& fieldName) {
                return record.section(forOffice ? officeName + "=\"" : fieldName + "\" value=\"", 1)
                    .section('"', 0, 0);
            };
            const Notation notation = forOffice ? Packed : Decimal;
            EXPECT_EQ(value("name", "Description").replace("&amp;", "&"), point.name);
            expectPlace(point, read(value("gpsB", "Lat"), notation),
                        read(value("gpsL", "Lon"), notation));
            expectNear("H", value("gpsH", "Ellipsoid_Elv").toDouble(), point.height, 0.0001);
            expectLocal(point, value("projectX", "Local_Y").toDouble(),
                        value("projectY", "Local_X").toDouble(),
                        value("projectH", "Local_Z").toDouble());
            if (!forOffice) {
                EXPECT_EQ(value("", "Use_Horizontal"), point.north ? "Yes" : "No");
                EXPECT_EQ(value("", "Use_Vertical"), point.known ? "Yes" : "No");
            }
        }
    }

    void exportLabels()
    {
        const auto labels = QString(exported("control_point_kml", "kml")).split("<name>").mid(2);
        ASSERT_EQ(labels.size(), std::ssize(points));
        for (int i = 0; const Point& point : points) {
            const QString& label = labels[i++];
            EXPECT_EQ(label.section('<', 0, 0).replace("&amp;", "&"), point.name);
            const auto place = label.section("<coordinates>", 1).section('<', 0, 0).split(',');
            expectPlace(point, place[1].toDouble(), place[0].toDouble());
            expectNear("高程", label.section("高程: ", 1).section('m', 0, 0).toDouble(),
                       point.height, 0.001);
        }
    }

    /// The new table holds no more than the angles and heights.
    void rewriteAngles()
    {
        const QString path = folder.path(any(QStringList{"新.xlsx", "新.csv", "新.txt"}));
        answers.inDialog([&](QDialog& dialog) {
            answers.choose(table);
            press(dialog, "导入数据...");
            selectEntry(dialog, "输出格式:", any(QStringList{"度.度", "度:分:秒", "度°分′秒″"}));
            answers.choose(path);
            press(dialog, "导出结果...");
        });
        trigger(hub, "batch_angle_format");
        table = path;
        for (Point& point : points)
            point.north = point.east = point.known = {};
    }

    void convertOne()
    {
        const Point& point = points[pick(points.size())];
        const auto from = Notation(pick(4)), to = Notation(pick(4));
        answers.inDialog([&](QDialog& dialog) {
            const auto boxes = dialog.findChildren<QComboBox*>();
            const auto fields = dialog.findChildren<QLineEdit*>();
            const auto shown = [&](bool isResult, Notation notation) {
                QStringList texts;
                for (QLineEdit* field : fields)
                    if (field->isReadOnly() == isResult)
                        texts << field->text();
                expectPlace(point, read(texts.value(1), notation), read(texts.value(0), notation));
            };
            boxes[0]->setCurrentIndex(from);
            boxes[1]->setCurrentIndex(to);
            editor<QLineEdit>(dialog, "经度E:")->setText(written(point.longitude, from, "EW"));
            editor<QLineEdit>(dialog, "纬度N:")->setText(written(point.latitude, from, "NS"));
            note(editor<QLineEdit>(dialog, "纬度N:")->text());
            press(dialog, "-->");
            shown(true, to);
            press(dialog, "<--");
            shown(false, from);
        });
        trigger(hub, "dms_converter");
    }

    void drawFlights()
    {
        answers.choose(card.folder.path());
        trigger(hub, "dji_flight_photo_kml");
        const QString name = QFileInfo(card.folder.path()).fileName() + ".kml";
        const auto marks = QString(card.folder.read(name)).split("<Placemark>").filter("<Point>");
        std::size_t lines = 0;
        for (const auto& flight : card.card.flights)
            lines += flight.exposures.size() - card.habits.lost();
        EXPECT_GE(marks.size(), lines);
        for (const QString& mark : marks) {
            const auto place = mark.section("<coordinates>", 1).section('<', 0, 0).split(',');
            const double second = place.value(2).toDouble(); // which is its height, too
            const auto& exposures = card.flightOf(second - 0.1).exposures;
            const auto taken = std::ranges::lower_bound(exposures, second - 0.1, {},
                                                        &SimulatedCard::Exposure::second);
            ASSERT_NE(taken, exposures.end());
            EXPECT_EQ(mark.section("<name>", 1).section('<', 0, 0).toInt(),
                      taken - exposures.begin() + 1);
            expectNear("照片纬度", place[1].toDouble() * Metres, taken->latitude * Metres, 0.01);
            expectNear("照片经度", place[0].toDouble() * Metres, taken->longitude * Metres, 0.01);
        }
    }

    void check() override {} // each tool's file is looked at when it is there

    TempFolder folder;
    ModalAnswers answers;
    Jq::HubWindow hub;
    OwnConversion own;
    const int site; // its longitude; the one in the west lies in the south
    std::vector<Point> points;
    QString table;
    const OfficeCard card;
};

TEST(ToolsWalk, EachNumberArrivesAtItsPoint)
{
    TakeWalks<ToolsDay>({.walks = 10, .steps = 12});
}

} // namespace
