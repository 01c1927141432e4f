#pragma once

#include "tables/Worksheet.h"

#include <QList>
#include <QStringList>

#include <deque>
#include <optional>

namespace JqIO {

/// An .xlsx workbook in memory. Numbers are saved with the 15 digits that spreadsheets keep.
class Workbook {
public:
    /// Reads the worksheets' values and formulas, but no formats and no chart sheets. A time comes
    /// as text, 31:48:07.67658, since it may be an angle that was typed so. Nothing when the file
    /// is no workbook or a damaged one.
    static std::optional<Workbook> Load(const QString& path);

    /// Through SaveFile, so the folder must exist. Also false for two sheets of one name or a
    /// cell beyond the limits of the file format.
    [[nodiscard]] bool Save(const QString& path) const;

    /// The reference stays valid when further sheets are added.
    Worksheet& AddSheet(const QString& name = "Sheet1");
    /// Null when there is none of that name.
    const Worksheet* FindSheet(const QString& name) const;
    const std::deque<Worksheet>& Sheets() const { return m_sheets; }

private:
    std::deque<Worksheet> m_sheets;
};

/// Saves a plain table under its head row as a workbook of one sheet, every cell as text: much
/// quicker than a `Workbook`. False as from its `Save`, and for a text that is longer than a cell
/// can hold.
[[nodiscard]] bool SaveTextWorkbook(const QString& path, const QList<QStringList>& rows);

} // namespace JqIO
