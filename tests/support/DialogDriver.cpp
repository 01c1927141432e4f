#include "DialogDriver.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFormLayout>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QTextEdit>
#include <QThread>

#include <algorithm>
#include <stdexcept>

namespace JqTest {
namespace {

#ifdef __SANITIZE_ADDRESS__
constexpr int Slowdown = 10;
#else
constexpr int Slowdown = 1;
#endif

template <class Error = std::runtime_error>
[[noreturn]] void fail(const QString& problem, const QString& text)
{
    throw Error(QString("%1 \"%2\"").arg(problem, text).toStdString());
}

/// As the user reads it: without the mark of its Alt key, "确定(&O)" or "&OK".
QString readable(QString text)
{
    static const QRegularExpression mnemonic(R"(\(&\w\)|&|\n)");
    return text.remove(mnemonic).trimmed();
}

template <class Widget>
QList<Widget*> visibleFirst(const QWidget& root)
{
    auto widgets = root.findChildren<Widget*>();
    std::stable_partition(widgets.begin(), widgets.end(),
                          [&](const Widget* widget) { return widget->isVisibleTo(&root); });
    return widgets;
}

QWidget* firstOfType(QWidget* widget, const QMetaObject& type)
{
    if (type.cast(widget))
        return widget;
    for (QWidget* child : visibleFirst<QWidget>(*widget))
        if (type.cast(child))
            return child;
    return nullptr;
}

QWidget* firstOfType(QLayoutItem* item, const QMetaObject& type)
{
    if (QWidget* widget = item->widget())
        return firstOfType(widget, type);
    for (int i = 0; item->layout() && i < item->layout()->count(); ++i)
        if (QWidget* found = firstOfType(item->layout()->itemAt(i), type))
            return found;
    return nullptr;
}

/// What stands after the item: the rest of its line, or of its box layout.
QList<QLayoutItem*> itemsAfter(QLayout* layout, int index)
{
    QList<QLayoutItem*> items;
    int row = 0;
    if (auto* form = qobject_cast<QFormLayout*>(layout)) {
        QFormLayout::ItemRole role{};
        form->getItemPosition(index, &row, &role);
        if (role == QFormLayout::LabelRole)
            items << form->itemAt(row, QFormLayout::FieldRole);
    } else if (auto* grid = qobject_cast<QGridLayout*>(layout)) {
        int column = 0, rowSpan = 0, columnSpan = 0;
        grid->getItemPosition(index, &row, &column, &rowSpan, &columnSpan);
        for (int next = column + columnSpan; next < grid->columnCount(); ++next)
            items << grid->itemAtPosition(row, next);
    } else {
        for (int next = index + 1; next < layout->count(); ++next)
            items << layout->itemAt(next);
    }
    items.removeAll(nullptr);
    return items;
}

QWidget* editorAfter(QLabel* label, const QMetaObject& type)
{
    if (QWidget* found = label->buddy() ? firstOfType(label->buddy(), type) : nullptr)
        return found;
    for (QLayout* layout : label->parentWidget()->findChildren<QLayout*>())
        if (const int index = layout->indexOf(label); index >= 0)
            for (QLayoutItem* item : itemsAfter(layout, index))
                if (QWidget* found = firstOfType(item, type))
                    return found;
    return nullptr;
}

QWidget* editorNamedBy(QWidget* widget, const QString& text, const QMetaObject& type)
{
    if (auto* label = qobject_cast<QLabel*>(widget); label && readable(label->text()) == text)
        return editorAfter(label, type);
    if (auto* box = qobject_cast<QGroupBox*>(widget); box && readable(box->title()) == text)
        return firstOfType(box, type);
    if (auto* own = qobject_cast<QAbstractButton*>(widget); own && readable(own->text()) == text)
        return firstOfType(own, type);
    return nullptr;
}

void click(QAbstractButton* target)
{
    if (!target->isEnabled())
        fail<DisabledControl>("Disabled button", target->text());
    target->click();
}

QString textOf(const QWidget* widget)
{
    if (auto* label = qobject_cast<const QLabel*>(widget))
        return label->text();
    if (auto* plain = qobject_cast<const QPlainTextEdit*>(widget))
        return plain->toPlainText();
    if (auto* rich = qobject_cast<const QTextEdit*>(widget))
        return rich->toPlainText();
    return {};
}

} // namespace

QWidget* Detail::findEditor(const QWidget& root, const QString& label, const QMetaObject& type)
{
    for (QWidget* widget : visibleFirst<QWidget>(root))
        if (QWidget* found = editorNamedBy(widget, readable(label), type))
            return found;
    fail(QString("No %1 at").arg(type.className()), label);
}

QWidget& groupBox(const QWidget& root, const QString& title)
{
    return *editor<QGroupBox>(root, title);
}

QAbstractButton* button(const QWidget& root, const QString& text)
{
    for (auto* candidate : visibleFirst<QAbstractButton>(root))
        if (readable(candidate->text()) == readable(text))
            return candidate;
    fail("No button", text);
}

void press(const QWidget& root, const QString& text)
{
    click(button(root, text));
}

void pressBeside(const QWidget& root, const QString& label)
{
    click(editor<QAbstractButton>(root, label));
}

void selectEntry(const QWidget& root, const QString& label, const QString& entry)
{
    auto* combo = editor<QComboBox>(root, label);
    const int index = combo->findText(entry);
    if (index < 0)
        fail("No entry", entry);
    if (!combo->isEnabled())
        fail<DisabledControl>("Disabled combo box", label);
    combo->setCurrentIndex(index);
    emit combo->activated(index);
}

QAction* action(const QWidget& root, const QString& nameOrText)
{
    if (auto* named = root.findChild<QAction*>(nameOrText))
        return named;
    for (auto* candidate : root.findChildren<QAction*>())
        if (readable(candidate->text()) == readable(nameOrText))
            return candidate;
    fail("No action", nameOrText);
}

void trigger(const QWidget& root, const QString& nameOrText)
{
    QAction* found = action(root, nameOrText);
    if (!found->isEnabled())
        fail<DisabledControl>("Disabled action", nameOrText);
    found->trigger();
}

bool showsText(const QWidget& root, const QString& text)
{
    return std::ranges::any_of(root.findChildren<QWidget*>(), [&](const QWidget* widget) {
        return widget->isVisibleTo(&root) && textOf(widget).contains(text);
    });
}

bool waitUntil(const std::function<bool()>& condition, std::chrono::milliseconds limit)
{
    for (const QDeadlineTimer deadline(limit * Slowdown); !condition(); QThread::msleep(1)) {
        if (deadline.hasExpired())
            return false;
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    return true;
}

} // namespace JqTest
