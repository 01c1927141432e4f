#pragma once

#include "TestFiles.h"

#include <QStringList>

#include <array>
#include <random>
#include <vector>

namespace JqTest {

/// A made-up table of points, as surveyors get them: lists of results, exports of controllers and
/// office programs, pile and boundary lists, and what people type. Written from such tables and not
/// from their readers: what these should find is `points()` alone.
class SurveyorsTable {
public:
    enum Kind { Plane, Geodetic, Pairs, GeodeticPairs }; // pairs have a plane target

    struct Point {
        QString name;
        std::array<double, 3> place;  // north, east, height; or latitude, longitude, height
        std::array<double, 3> target; // of a pair: north, east, height
    };

    SurveyorsTable(Kind kind, unsigned seed);

    const std::vector<Point>& points() const { return m_points; }
    bool isGeodetic() const { return m_isGeodetic; }
    /// A name and the values in their usual order and notation: read whole, and not refused.
    bool isUsual() const { return m_isUsual; }
    /// Returns the new file's path.
    std::string writeTo(const TempFolder& folder);
    /// The lines, for whoever reads of a failure.
    QString text() const;

private:
    enum Form { Csv, WideCommas, Tabs, Blanks, Book };
    using Place = std::array<double, 3> Point::*;
    struct Column {
        QString caption;
        QStringList cells;
        QString above = {}; // a caption over this column and those behind it that have none
        bool isNumber = false;
    };

    int pick(int count) { return int(m_random() % unsigned(count)); }
    bool oneIn(int count) { return pick(count) == 0; }
    /// For what makes a table an odd one.
    bool oddly(int count);
    template <class Items>
    auto any(const Items& items)
    {
        return std::data(items)[pick(int(std::size(items)))];
    }
    QString anyOf(const char* words) { return any(QString(words).split('|')); }
    double between(double least, double most, double step);

    void drawPoints();
    QStringList drawNames(int count);
    void addNames();
    void addCodes();
    void addPlane(Place place);
    void addGeodetic();
    void addHeights(Place place, const QString& caption);
    void partAngles();
    void addOtherKind();
    void addRemarks();
    void loseValues(std::size_t first, std::size_t height);
    QString length(double metres);
    QString angle(double degrees, bool isLatitude) const;

    void addLines();
    QStringList captionLine(bool groups) const;
    QString lineOf(const QStringList& cells) const;
    void saveBook(const QString& path) const;

    std::mt19937 m_random;
    Kind m_kind;
    Form m_form;
    bool m_isGeodetic;
    bool m_isUsual = true, m_hasCaptions, m_isSiteGrid;
    int m_decimals, m_notation;
    QString m_unit;
    bool m_hasWideDigits = false;
    std::vector<Point> m_points;
    std::vector<Column> m_columns;
    QList<QStringList> m_lines;
    int m_firstPoint = 0; // the line
};

} // namespace JqTest
