#pragma once

#include <QString>

#include <compare>
#include <map>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace JqIO {

enum class HorizontalAlignment { General, Left, Center, Right };
enum class VerticalAlignment { Bottom, Center, Top };
enum class BorderLine { None, Hair, Thin };

struct CellBorders {
    BorderLine left = BorderLine::None;
    BorderLine right = BorderLine::None;
    BorderLine top = BorderLine::None;
    BorderLine bottom = BorderLine::None;

    static CellBorders All(BorderLine line) { return {line, line, line, line}; }
    auto operator<=>(const CellBorders&) const = default;
};

/// The look of a cell or of a run of its text. The defaults are the spreadsheet's own.
struct CellFormat {
    std::string fontName = {};
    int fontSize = 0; // points
    bool underline = false;
    bool superscript = false;
    HorizontalAlignment horizontal = HorizontalAlignment::General;
    VerticalAlignment vertical = VerticalAlignment::Bottom;
    bool wrapText = false;
    CellBorders borders = {};
    std::string numberFormat = {}; // such as "0.000"

    auto operator<=>(const CellFormat&) const = default;
};

struct TextRun {
    QString text;
    CellFormat format; // only the font counts
};

struct CellPosition {
    int row = 0;
    int column = 0;
    auto operator<=>(const CellPosition&) const = default;
};

/// Both ends belong to the range; the default one is empty.
struct CellRange {
    int firstRow = 1;
    int firstColumn = 1;
    int lastRow = 0;
    int lastColumn = 0;

    bool IsEmpty() const { return lastRow < firstRow || lastColumn < firstColumn; }
    auto operator<=>(const CellRange&) const = default;
};

struct Cell {
    std::variant<std::monostate, double, QString, std::vector<TextRun>> value;
    QString formula;     // with its "="; the value is then its result
    int formatIndex = 0; // into Worksheet::Formats

    /// A number comes without exponent, in the fewest digits that give it back.
    QString Text() const;
};

/// How a sheet is printed on A4: as wide as the page, under its title rows on every one.
struct PrintLayout {
    int titleRows = 0; // none: as the spreadsheet program likes
    bool isLandscape = false;
    std::vector<int> blocks; // first rows of what a page's end may not cut; none: single rows
};

/// The column width that shows a text whole: a Chinese character takes twice a digit's.
double WidthOf(const QString& text);

/// One sheet in memory. Rows and columns count from 1. Writing a cell replaces its value and its
/// format. Text is always text: it never turns into a formula, a number or a link.
class Worksheet {
public:
    // The limits of the file format.
    static constexpr int MostRows = 1'048'576;
    static constexpr int MostColumns = 16'384;

    explicit Worksheet(QString name);
    const QString& Name() const { return m_name; }

    void WriteText(int row, int column, const QString& text, const CellFormat& format = {});
    void WriteRichText(int row, int column, std::vector<TextRun> runs,
                       const CellFormat& format = {});
    /// A number that is not finite leaves the cell empty: the file format has none.
    void WriteNumber(int row, int column, double number, const CellFormat& format = {});
    /// `result` is what a reader that doesn't calculate sees, this suite among them.
    void WriteFormula(int row, int column, const QString& formula, double result,
                      const CellFormat& format = {});
    /// Keeps the value; makes an empty cell where there was none.
    void SetFormat(int row, int column, const CellFormat& format);
    /// Shows the first cell across the range; the others keep only their formats.
    void Merge(const CellRange& range);
    void SetColumnWidth(int column, double characters) { m_columnWidths[column] = characters; }
    /// Widens the column for its longest text from `firstRow` down, which would lose its ends.
    void FitColumnWidth(int column, int firstRow);
    void SetRowHeight(int row, double points) { m_rowHeights[row] = points; }
    void SetPrintLayout(PrintLayout layout) { m_printLayout = std::move(layout); }

    /// Spans all cells, the empty ones with a format too.
    CellRange UsedRange() const;
    /// For a formula, these give its result.
    QString Text(int row, int column) const;
    /// Also for a text that reads as a finite number.
    std::optional<double> Number(int row, int column) const;
    QString Formula(int row, int column) const;
    CellFormat Format(int row, int column) const;

    /// Row by row, from left to right.
    const std::map<CellPosition, Cell>& Cells() const { return m_cells; }
    const std::vector<CellFormat>& Formats() const { return m_formats; }
    const std::vector<CellRange>& Merges() const { return m_merges; }
    const std::map<int, double>& ColumnWidths() const { return m_columnWidths; }
    const std::map<int, double>& RowHeights() const { return m_rowHeights; }
    const PrintLayout& Layout() const { return m_printLayout; }

private:
    const Cell& CellAt(int row, int column) const;
    int IndexOf(const CellFormat& format);

    QString m_name;
    std::map<CellPosition, Cell> m_cells;
    std::vector<CellFormat> m_formats = {CellFormat()}; // each once
    std::vector<CellRange> m_merges;
    std::map<int, double> m_columnWidths;
    std::map<int, double> m_rowHeights;
    PrintLayout m_printLayout;
};

} // namespace JqIO
