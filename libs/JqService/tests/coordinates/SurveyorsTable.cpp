#include "SurveyorsTable.h"

#include "files/CsvFields.h"
#include "files/TextFile.h"
#include "tables/Workbook.h"

#include <gtest/gtest.h>

#include <cmath>

namespace JqTest {

SurveyorsTable::SurveyorsTable(Kind kind, unsigned seed)
    : m_random(seed), m_kind(std::min(kind, Pairs)), m_form(Form(pick(5))),
      m_isGeodetic(kind == Geodetic || kind == GeodeticPairs || (kind == Pairs && oneIn(2))),
      m_hasCaptions(!oneIn(4)), m_isSiteGrid(oneIn(6)), m_decimals(any(std::array{3, 3, 4, 2})),
      m_notation(pick(9))
{
    if (oddly(30))
        m_unit = anyOf("m|米| m");
    m_hasWideDigits = oddly(40);
    drawPoints();
    addNames();
    const std::size_t first = m_columns.size();
    if (m_isGeodetic)
        addGeodetic();
    else
        addPlane(&Point::place);
    const std::size_t height = m_columns.size() - 1;
    if (m_kind == Pairs)
        addPlane(&Point::target);
    const bool hasBothKinds = m_kind != Pairs && oddly(12);
    if (hasBothKinds)
        addOtherKind();
    addRemarks();
    if (!hasBothKinds && m_form != Blanks && oddly(15)) // between blanks nothing would show a gap
        loseValues(first, height);
    addLines();
}

bool SurveyorsTable::oddly(int count)
{
    const bool isOdd = oneIn(count);
    m_isUsual = m_isUsual && !isOdd;
    return isOdd;
}

double SurveyorsTable::between(double least, double most, double step)
{
    return least + std::floor(pick(1'000'000'000) / 1e9 * (most - least) / step) * step;
}

QStringList SurveyorsTable::drawNames(int count)
{
    static const QStringList words{"北山",   "东山",   "王庄", "李家桥",   "水塔",   "桥头南",
                                   "龙泉寺", "大坝",   "西岭", "新桥小学", "三号井", "柳林",
                                   "青年路", "观音山", "渡口", "粮站",     "马鞍山", "石桥"};
    const QString pattern =
        anyOf("G%1|GPS%1|GPS %1|D-%1|J%1|ZK%1|BM%1|%1|%1|%1|10%1|2024%1|Ⅱ王%1|K12+%1|K3+%1.5|"
              "%1#|桩%1|GCP-%1|Z1-%1|CPI%1|word");
    const int first = oneIn(2) ? 1 : pick(60), width = pattern.size() > 2 ? 1 + pick(3) : 1;
    QStringList names;
    for (int i = 0; i < count; ++i) {
        const QString number = QString("%1").arg(first + i, width, 10, QChar('0'));
        names << (pattern == "word" ? words[i % words.size()] +
                                          (i < words.size() ? QString() : QString::number(i))
                                    : pattern.arg(number));
    }
    if (m_form == Blanks)
        names.replaceInStrings(" ", "");
    if (oneIn(4))
        std::shuffle(names.begin(), names.end(), m_random);
    return names;
}

void SurveyorsTable::drawPoints()
{
    const QStringList names = drawNames(1 + pick(oneIn(4) ? 60 : 14));
    const double latitude = between(20, 47, 0.01), longitude = between(76, 131, 0.01);
    // A site's grid, a city's, or the country's without its leading millions.
    const double reach = any(std::array{9e3, 9e4, 9e5});
    const double north = m_isSiteGrid ? between(500, reach, 100) : latitude * 110'900;
    const double east = m_isSiteGrid ? between(500, reach, 100) : between(380'000, 620'000, 100);
    const double zone = !m_isSiteGrid && oneIn(8) ? std::round(longitude / 3) * 1e6 : 0;
    const double ground = any(std::array{3., 45., 560., 3200.});
    const double step = std::pow(10, -m_decimals);
    const auto grid = [&](double height) {
        return std::array{north + between(-450, 450, step), zone + east + between(-450, 450, step),
                          height};
    };
    for (const QString& name : names) {
        const double height = ground + between(-9, 60, step);
        Point& point = m_points.emplace_back(Point{name, grid(height), grid(height - 12)});
        if (m_isGeodetic)
            point.place = {latitude + between(0, 0.1, 1e-9), longitude + between(0, 0.1, 1e-9),
                           height};
    }
}

void SurveyorsTable::addNames()
{
    const int count = int(m_points.size());
    QStringList names, numbers;
    for (const Point& point : m_points) {
        names << point.name;
        numbers << QString::number(numbers.size() + 1);
    }
    const bool hasNumbers = oneIn(3);
    if (hasNumbers)
        m_columns.push_back({anyOf(m_form == Blanks ? "序号|编号|No.|#"
                                                    : "序号|序号|序|编号|No.|NO.|序 号||#|行号"),
                             numbers,
                             {},
                             true});
    const bool isNumeric = std::ranges::all_of(
        names, [](const QString& name) { return QString::number(name.toInt()) == name; });
    m_columns.push_back({anyOf("点号|点名|点 名|控制点号|桩号|点|测站|测点|站点|孔号|界址点号|"
                               "名称|Name|Point|Point ID|ID|PointName|点位") +
                             (hasNumbers || !oneIn(5) ? "" : "（编号）"),
                         names,
                         {},
                         isNumeric});
    if (!hasNumbers && oneIn(4))
        m_columns.back().caption = "编号";
    constexpr int FewestToTell = 4; // "1, F" may be a number and a name as well
    if (oneIn(5) && m_form != Blanks && count >= FewestToTell)
        addCodes();
    else if (oddly(60)) // a margin or a column that nobody filled
        m_columns.push_back({"", QStringList(count, "")});
}

void SurveyorsTable::addCodes()
{
    m_isUsual = false;
    const QString code = anyOf("|GD|F|四等|E级|KZD");
    QStringList codes;
    for (std::size_t i = 0; i < m_points.size(); ++i)
        codes << (oneIn(6) ? anyOf("|一级|LD") : code);
    m_columns.push_back({anyOf("编码|代码|等级|Code|属性|类别"), codes});
}

QString SurveyorsTable::length(double metres)
{
    QString text = QString::number(metres, 'f', m_decimals) + m_unit;
    if (m_hasWideDigits)
        for (QChar& c : text)
            if (c.isDigit() || c == '.')
                c = QChar(c.unicode() + 0xFEE0);
    return text;
}

QString SurveyorsTable::angle(double degrees, bool isLatitude) const
{
    const auto whole = qint64(std::round(degrees * 3600e5));
    const QString d = QString::number(whole / 360'000'000);
    const QString m = QString("%1").arg(whole / 6'000'000 % 60, 2, 10, QChar('0'));
    const QString s = QString("%1").arg(double(whole % 6'000'000) / 1e5, 8, 'f', 5, QChar('0'));
    const QString letter = isLatitude ? "N" : "E";
    switch (m_notation) {
    case 0:
        return d + "°" + m + "′" + s + "″";
    case 1:
        return d + "°" + m + "'" + s + "\"";
    case 2:
        return d + ":" + m + ":" + s;
    case 3:
        return d + ":" + m + ":" + s + letter;
    case 4:
        return d + "-" + m + "-" + s;
    case 5:
        return d + "度" + m + "分" + s + "秒";
    case 6:
        return letter + d + "°" + m + "′" + s + "″";
    default:
        return QString::number(degrees, 'f', 9);
    }
}

void SurveyorsTable::addHeights(Place place, const QString& caption)
{
    Column heights{caption, {}, {}, m_unit.isEmpty() && !m_hasWideDigits};
    for (const Point& point : m_points)
        heights.cells << length((point.*place)[2]);
    m_columns.push_back(heights);
}

void SurveyorsTable::addPlane(Place place)
{
    const QStringList captions =
        anyOf("X,Y,H|x,y,h|X(m),Y(m),H(m)|X（米）,Y（米）,高程（米）|北坐标,东坐标,高程|"
              "北坐标X,东坐标Y,高程Z|N,E,Z|Northing,Easting,Elevation|North,East,Height|"
              "中心点X,中心点Y,标高|坐标X,坐标Y,地面高程|纵坐标X,横坐标Y,高程H|X坐标,Y坐标,Z坐标|"
              "拐点X坐标,拐点Y坐标,高程")
            .split(',');
    const bool isNumber = m_unit.isEmpty() && !m_hasWideDigits;
    Column north{captions[0], {}, {}, isNumber}, east{captions[1], {}, {}, isNumber};
    for (const Point& point : m_points) {
        north.cells << length((point.*place)[0]);
        east.cells << length((point.*place)[1]);
    }
    if (oneIn(6)) {
        north.caption = "X", east.caption = "Y";
        north.above = anyOf("平面坐标|坐标|拐点坐标|坐标（m）|CGCS2000坐标");
    }
    m_columns.push_back(north);
    if (m_form == Book && m_hasCaptions && oddly(25)) // a merged cell in each row
        m_columns.push_back({"", QStringList(qsizetype(m_points.size()), "")});
    m_columns.push_back(east);
    // Mapping programs want east first. They write no running numbers: behind the names are codes.
    // On a site's own grid nobody sees the order without captions, unless the codes are empty.
    const bool hasNumbers = m_columns[0].cells[0] != m_points[0].name;
    const bool hasEmptyCodes = m_columns.size() == 4 && m_columns[1].cells.join("").isEmpty();
    const bool canTell = m_hasCaptions
                             ? m_columns.end()[-2].caption == north.caption && north.above.isEmpty()
                             : !m_isSiteGrid && !hasNumbers;
    if (m_kind == Plane && (canTell ? oddly(15) : !m_hasCaptions && m_isSiteGrid && hasEmptyCodes))
        std::swap(m_columns.back(), m_columns.end()[-2]);
    addHeights(place, captions[2]);
}

void SurveyorsTable::addGeodetic()
{
    const QStringList captions =
        anyOf("B,L,H|纬度,经度,大地高|纬度B,经度L,椭球高H|Latitude,Longitude,Ellipsoid Height|"
              "Lat,Lon,h|B(°),L(°),H(m)|大地纬度,大地经度,大地高")
            .split(',');
    Column latitudes{captions[0], {}, {}, m_notation > 6},
        longitudes{captions[1], {}, {}, m_notation > 6};
    for (const Point& point : m_points) {
        latitudes.cells << angle(point.place[0], true);
        longitudes.cells << angle(point.place[1], false);
    }
    if (m_notation >= 4 && m_notation <= 6)
        m_isUsual = false;
    m_columns.insert(m_columns.end(), {latitudes, longitudes});
    if (m_kind == Geodetic && oddly(15))
        std::swap(m_columns.back(), m_columns.end()[-2]);
    else if (m_notation == 2 && oddly(4))
        partAngles();
    addHeights(&Point::place, captions[2]);
}

/// Gives degrees, minutes and seconds a column each.
void SurveyorsTable::partAngles()
{
    const std::vector<Column> angles(m_columns.end() - 2, m_columns.end());
    m_columns.resize(m_columns.size() - 2);
    for (const Column& column : angles)
        for (const int part : {0, 1, 2}) {
            m_columns.push_back({part == 0 ? column.caption : QString(), {}, {}, true});
            for (const QString& cell : column.cells)
                m_columns.back().cells << cell.section(':', part, part);
        }
}

/// Controllers write both kinds.
void SurveyorsTable::addOtherKind()
{
    if (m_isGeodetic)
        return addPlane(&Point::target);
    Column latitudes{"纬度", {}}, longitudes{"经度", {}};
    for (std::size_t i = 0; i < m_points.size(); ++i) {
        latitudes.cells << angle(between(30, 30.1, 1e-9), true);
        longitudes.cells << angle(between(110, 110.1, 1e-9), false);
    }
    m_columns.insert(m_columns.end(), {latitudes, longitudes});
    addHeights(&Point::target, "椭球高");
}

/// Some points have no height yet, and others nothing else.
void SurveyorsTable::loseValues(std::size_t first, std::size_t height)
{
    const QString gap = anyOf("||/|—|-");
    std::vector<Point> located;
    for (qsizetype i = 0; i < qsizetype(m_points.size()); ++i) {
        const bool isLocated = i == 0 || !oneIn(6); // or it were no table of points
        for (std::size_t column = first; column < height && !isLocated; ++column)
            if (QString& cell = m_columns[column].cells[i]; !cell.isEmpty())
                cell = gap;
        if (isLocated && oneIn(6))
            m_columns[height].cells[i] = gap, m_points[std::size_t(i)].place[2] = 0;
        if (isLocated)
            located.push_back(m_points[std::size_t(i)]);
    }
    m_points = located;
}

void SurveyorsTable::addRemarks()
{
    for (int count = m_kind == Pairs ? 0 : pick(6) - 3; count > 0; --count) {
        const bool isLength = oneIn(3);
        Column column{isLength ? anyOf("桩长|埋深|仪器高|距离") : anyOf("备注|说明|Remark|位置"),
                      {}};
        for (std::size_t i = 0; i < m_points.size(); ++i)
            column.cells << (isLength ? QString::number(between(1, 30, 0.1), 'f', 1)
                                      : anyOf("|||路口|路口,东侧|楼顶|距桥头12.5米|新埋|稳固，可用|"
                                              "2024年5月复测"));
        if (m_form == Blanks && column.cells.contains("路口,东侧"))
            m_isUsual = false;
        m_columns.push_back(column);
    }
}

QStringList SurveyorsTable::captionLine(bool groups) const
{
    QStringList line;
    const bool hasGroups =
        std::ranges::any_of(m_columns, [](const Column& c) { return !c.above.isEmpty(); });
    const Column* before = nullptr;
    for (const Column& column : m_columns) {
        const bool isBelowGroup = !column.above.isEmpty() ||
                                  (before && !before->above.isEmpty() && column.caption == "Y");
        line << (isBelowGroup ? (groups ? column.above : column.caption)
                              : (groups == hasGroups ? column.caption : QString()));
        before = &column;
    }
    return line;
}

void SurveyorsTable::addLines()
{
    if (oneIn(3)) {
        if (oneIn(2))
            m_lines << QStringList{anyOf("某工程控制点成果表|桩位坐标表|G312改线工程导线点成果|"
                                         "XX小区界址点坐标表|控制点坐标,2024版")};
        if (oneIn(2))
            m_lines << any(QList<QStringList>{
                {"坐标系统：CGCS2000　中央子午线：117°　高程基准：1985国家高程基准"},
                {"中央子午线", "117"},
                {"中央子午线", "117", "投影面高", "45"},
                {"测量日期：2024-05-01", "", "", "单位：米"},
                {"坐标系", "CGCS2000", "日期", "2024.5.1"}});
    }
    if (m_hasCaptions) {
        const QStringList above = captionLine(true);
        QStringList below = captionLine(false);
        if (m_form == Blanks && oneIn(3)) // as wide as the longer ones
            for (QString& caption : below)
                if (caption.size() == 2 && caption[0] > u'一')
                    caption.insert(1, ' ');
        if (above != below && std::ranges::any_of(below, [](auto& c) { return !c.isEmpty(); }) &&
            std::ranges::any_of(above, [](auto& c) { return !c.isEmpty(); }))
            m_lines << above << below;
        else
            m_lines << (below.join("").isEmpty() ? above : below);
    }
    m_firstPoint = int(m_lines.size());
    for (int row = 0; row < int(m_columns[0].cells.size()); ++row) {
        QStringList line;
        for (const Column& column : m_columns)
            line << column.cells[row];
        m_lines << line;
        if (row > 0 && oneIn(200))
            m_lines << (oneIn(2) ? QStringList() : QStringList{"二、加密点"});
    }
    if (oneIn(4))
        m_lines << any(
            QList<QStringList>{{"注：坐标系为CGCS2000，中央子午线117°，高程为1985国家高程基准"},
                               {"计算：张三", "", "检核：李四", "2024年5月1日"},
                               {"以下空白"},
                               {"说明：1、点位见附图；2、使用前应检核"},
                               {"共 " + QString::number(m_points.size()) + " 点"}});
}

QString SurveyorsTable::lineOf(const QStringList& cells) const
{
    if (m_form == Csv)
        return JqIO::JoinCsvLine(cells);
    if (m_form == WideCommas)
        return QStringList(cells)
            .replaceInStrings("，", "、")
            .replaceInStrings(",", "、")
            .join("，");
    if (m_form == Tabs)
        return cells.join('\t');
    QString line;
    for (const QString& cell : cells)
        line += cell.leftJustified(16) + ' ';
    return line.trimmed();
}

QString SurveyorsTable::text() const
{
    QStringList lines;
    for (const QStringList& cells : m_lines)
        lines << lineOf(cells);
    return lines.join('\n') + '\n';
}

void SurveyorsTable::saveBook(const QString& path) const
{
    std::mt19937 random = m_random;
    const int left = random() % 8 == 0 ? 2 : 1, top = random() % 8 == 0 ? 3 : 1;
    const bool hasNumbers = random() % 3 > 0;
    JqIO::Workbook book;
    JqIO::Worksheet& sheet = book.AddSheet();
    for (int row = 0; row < m_lines.size(); ++row) {
        for (int column = 0; column < m_lines[row].size(); ++column) {
            const QString& cell = m_lines[row][column];
            bool isNumber = false;
            const double number = cell.toDouble(&isNumber);
            if (isNumber && hasNumbers && row >= m_firstPoint && m_columns[column].isNumber)
                sheet.WriteNumber(top + row, left + column, number);
            else if (!cell.isEmpty())
                sheet.WriteText(top + row, left + column, cell);
        }
        if (m_lines[row].size() == 1)
            sheet.Merge({top + row, left, top + row, left + int(m_columns.size()) - 1});
    }
    ASSERT_TRUE(book.Save(path));
}

std::string SurveyorsTable::writeTo(const TempFolder& folder)
{
    const QString path = folder.path(m_form == Book  ? "点.xlsx"
                                     : m_form == Csv ? "点.csv"
                                                     : "点.txt");
    if (m_form == Book) {
        saveBook(path);
        return path.toStdString();
    }
    QString lines = text();
    if (oneIn(2))
        lines.replace("\n", "\r\n");
    const bool isGbk = oneIn(2);
    const QByteArray mark = !isGbk && oneIn(2) ? "\xEF\xBB\xBF" : "";
    WriteBytes(path, isGbk ? JqIO::EncodeGbk(lines) : mark + lines.toUtf8());
    return path.toStdString();
}

} // namespace JqTest
