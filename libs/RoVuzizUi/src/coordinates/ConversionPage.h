#pragma once

#include "coordinates/CoordinateContext.h"
#include "coordinates/PointTable.h"

class QComboBox;
class QHBoxLayout;
class QRadioButton;

namespace RoVuzizUi {

/// The table of points to convert, with its files. Its layout is a `QVBoxLayout`, so that a window
/// can add a hint.
class ConversionPage : public QWidget {
    Q_OBJECT
public:
    enum Column { Name = 0, Source = 1, Result = 4, ColumnCount = 7 };

    explicit ConversionPage(const CoordinateContext& context, QWidget* parent = nullptr);

    PointTable& table() const { return *m_table; }
    JqDomain::AngleStyle angleStyle() const;
    bool hasInput() const;
    bool hasCompleteRow() const;
    void refreshHeaders();
    /// Puts a window's own buttons at the start of the row below the table.
    void addBeforeOptions(QLayout* buttons);

    /// False when no file was read.
    bool importCalculationPoints();
    void saveCalculationPoints();

    /// Converts every row as the panel shows, and logs the outcome.
    void convertBatch(bool inverse);

    struct Outcome {
        std::size_t converted = 0;
        std::vector<JqDomain::RowFault> faults;
    };
    /// Writes the results, and clears those of a row that can't be converted. The heading of a
    /// segment is no point, and loses the plane that it names. Nothing, after a log line, when the
    /// panel's parameters can't be used.
    std::optional<Outcome> convertRows(const JqDomain::PointNotation& source,
                                       JqDomain::AngleStyle style, bool inverse);

private:
    void noteResult(const JqDomain::TextRows& results);
    JobData jobData() const;
    QList<int> savedColumns() const;
    JqDomain::TextRows savedRows() const;

    CoordinateContext m_context;
    PointTable* m_table;
    QRadioButton* m_replaceSource;
    QRadioButton* m_customOrder;
    QComboBox* m_exportAngleFormatCombo;
    QHBoxLayout* m_options;
    QString m_file; ///< the points'
    bool m_showsInverse = false;
};

} // namespace RoVuzizUi
