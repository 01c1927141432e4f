#pragma once

#include <QBoxLayout>
#include <QFormLayout>
#include <QGridLayout>
#include <QGroupBox>

#include <initializer_list>
#include <variant>

/// Layouts written as the user sees them:
///
///     setLayout(Column({
///         Group("观测数据", Form({{"天顶距:", zenith}, {"斜距:", Row({slope, "m"})}})),
///         Grow(table),
///         Row({calculate, Stretch(), close}),
///     }));
///
/// Whatever is placed belongs to the widget that finally gets the layout.
namespace RoVuzizUi {

/// Empty room that takes what is left over.
struct Stretch {};

/// Empty room of a fixed size.
struct Spacing {
    int pixels = 0;
};

/// What a layout can hold: a widget, a layout, a text (it becomes a label) or empty room.
/// `{}` is nothing, for an empty cell of a grid.
struct LayoutItem {
    LayoutItem() = default;
    LayoutItem(QWidget* widget) : content(widget) {}
    LayoutItem(QLayout* layout) : content(layout) {}
    LayoutItem(const QString& text);
    LayoutItem(const char* text) : LayoutItem(QString::fromUtf8(text)) {}
    LayoutItem(Stretch stretch) : content(stretch), stretchFactor(1) {}
    LayoutItem(Spacing spacing) : content(spacing) {}

    std::variant<std::monostate, QWidget*, QLayout*, Stretch, Spacing> content;
    int stretchFactor = 0;
};

/// A line of a form. With an empty label the field takes the whole width.
struct FormRow {
    QString label;
    LayoutItem field;
};

/// The item takes the spare room of its row or column; in a grid, its column does.
LayoutItem Grow(LayoutItem item, int factor = 1);

QHBoxLayout* Row(std::initializer_list<LayoutItem> items);
QVBoxLayout* Column(std::initializer_list<LayoutItem> items);
QFormLayout* Form(std::initializer_list<FormRow> rows);
QGridLayout* Grid(std::initializer_list<std::initializer_list<LayoutItem>> rows);

/// A titled frame around a layout or one widget.
QGroupBox* Group(const QString& title, LayoutItem content);
/// A layout as a plain widget, for a tab, a splitter or a part that is hidden as a whole.
QWidget* Panel(QLayout* layout);

/// Sets the same margin on all sides and, unless negative, the spacing.
template <class Layout>
Layout* Padded(Layout* layout, int margin, int spacing = -1)
{
    layout->setContentsMargins(margin, margin, margin, margin);
    if (spacing >= 0)
        layout->setSpacing(spacing);
    return layout;
}

} // namespace RoVuzizUi
