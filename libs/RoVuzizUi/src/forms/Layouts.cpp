#include "forms/Layouts.h"

#include <QLabel>

namespace RoVuzizUi {
namespace {

template <class Box>
Box* FilledBox(std::initializer_list<LayoutItem> items)
{
    auto* box = new Box;
    for (const auto& item : items) {
        if (auto* widget = std::get_if<QWidget*>(&item.content))
            box->addWidget(*widget, item.stretchFactor);
        else if (auto* layout = std::get_if<QLayout*>(&item.content))
            box->addLayout(*layout, item.stretchFactor);
        else if (auto* spacing = std::get_if<Spacing>(&item.content))
            box->addSpacing(spacing->pixels);
        else if (std::holds_alternative<Stretch>(item.content))
            box->addStretch(item.stretchFactor);
    }
    return box;
}

template <class Field>
void AddFormRow(QFormLayout* layout, const QString& label, Field* field)
{
    if (label.isEmpty())
        layout->addRow(field);
    else
        layout->addRow(label, field);
}

QLayout* AsLayout(const LayoutItem& item)
{
    auto* layout = std::get_if<QLayout*>(&item.content);
    return layout ? *layout : Column({item});
}

} // namespace

LayoutItem::LayoutItem(const QString& text) : LayoutItem(new QLabel(text)) {}

LayoutItem Grow(LayoutItem item, int factor)
{
    item.stretchFactor = factor;
    return item;
}

QHBoxLayout* Row(std::initializer_list<LayoutItem> items)
{
    return FilledBox<QHBoxLayout>(items);
}

QVBoxLayout* Column(std::initializer_list<LayoutItem> items)
{
    return FilledBox<QVBoxLayout>(items);
}

QFormLayout* Form(std::initializer_list<FormRow> rows)
{
    auto* layout = new QFormLayout;
    layout->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    for (const auto& [label, field] : rows) {
        if (auto* widget = std::get_if<QWidget*>(&field.content))
            AddFormRow(layout, label, *widget);
        else
            AddFormRow(layout, label, AsLayout(field));
    }
    return layout;
}

QGridLayout* Grid(std::initializer_list<std::initializer_list<LayoutItem>> rows)
{
    auto* layout = new QGridLayout;
    int rowIndex = 0;
    for (const auto& cells : rows) {
        int columnIndex = 0;
        for (const auto& cell : cells) {
            if (auto* widget = std::get_if<QWidget*>(&cell.content))
                layout->addWidget(*widget, rowIndex, columnIndex);
            else if (!std::holds_alternative<std::monostate>(cell.content))
                layout->addLayout(AsLayout(cell), rowIndex, columnIndex);
            if (cell.stretchFactor > 0)
                layout->setColumnStretch(columnIndex, cell.stretchFactor);
            ++columnIndex;
        }
        ++rowIndex;
    }
    return layout;
}

QGroupBox* Group(const QString& title, LayoutItem content)
{
    auto* box = new QGroupBox(title);
    box->setLayout(AsLayout(content));
    return box;
}

QWidget* Panel(QLayout* layout)
{
    auto* widget = new QWidget;
    widget->setLayout(layout);
    return widget;
}

} // namespace RoVuzizUi
