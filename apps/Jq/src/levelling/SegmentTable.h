#pragma once

#include "levelling/ReverseLevelingRecords.h"

#include <QTableWidget>

namespace Jq {

/// Levelling segments to type in or correct, numbered from 1.
class SegmentTable : public QTableWidget {
    Q_OBJECT
public:
    explicit SegmentTable(QWidget* parent = nullptr);

    /// As typed and unchecked: a text that is no number gives NaN.
    std::vector<JqDomain::LevelingSegment> segments() const;
    void setSegments(const std::vector<JqDomain::LevelingSegment>& segments);
    /// Whether a cell is no longer as a book or a new row brought it.
    bool hasTypedCells() const;

    void addBlankRow();
    void deleteCurrentRow();

private:
    void addRow(const QStringList& texts);
};

} // namespace Jq
