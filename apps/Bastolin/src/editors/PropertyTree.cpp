#include "editors/PropertyTree.h"

#include "editors/PropertyDelegate.h"
#include "window/DialogWidgets.h"
#include "window/GnssIcons.h"

#include <QCheckBox>
#include <QComboBox>
#include <QEvent>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace DuVazuVa {
namespace {

constexpr char TreeStyle[] =
    "QTreeWidget {background:white;border:1px solid #d7e2ef;padding:0;} "
    "QTreeWidget::item {height:0;padding:0;border:0;border-radius:0;} "
    "QHeaderView::section {padding:3px;} "
    "QLineEdit {min-height:20px;border:0;border-radius:0;background:white;padding:1px 4px;} "
    "QLineEdit:focus {background:#e8f0fe;} "
    "QLineEdit:read-only {background:#edf3fa;color:#52647a;} "
    "QLineEdit:disabled {background:#edf3fa;color:#718096;} "
    "QComboBox {min-height:20px;padding:1px;} ";

/// Holds a row's widget and lets the delegate's background and grid show around it. It asks for no
/// room, since the delegate decides the row's height.
class PropertyCell : public QFrame {
public:
    PropertyCell(QWidget* content, const QMargins& margins)
    {
        setObjectName("gnssPropertyCell");
        auto* layout = new QHBoxLayout(this);
        layout->setSizeConstraint(QLayout::SetNoConstraint);
        layout->setContentsMargins(margins);

        content->setMinimumWidth(1); // 0 would stand for the widget's own minimum
        auto* combo = qobject_cast<QComboBox*>(content);
        if (combo)
            combo->setSizeAdjustPolicy(QComboBox::AdjustToContents);
        if (combo || qobject_cast<QCheckBox*>(content)) {
            layout->addWidget(content, 0, Qt::AlignCenter);
        } else {
            QSizePolicy policy(QSizePolicy::Ignored, QSizePolicy::Preferred);
            policy.setHeightForWidth(content->hasHeightForWidth());
            content->setSizePolicy(policy);
            layout->addWidget(content);
        }
    }

    QSize sizeHint() const override { return {0, 0}; }
};

} // namespace

void PropertyMessage::setText(const QString& text) const
{
    label->setText(text);
    row->setHidden(hiddenWhenEmpty && text.isEmpty());
    static_cast<PropertyTree*>(row->treeWidget())->updateRowHeights();
}

PropertyTree::PropertyTree(QWidget* parent) : QTreeWidget(parent)
{
    setObjectName("gnssPropertyTree");
    setHeaderLabels({"属性", "值"});
    setIndentation(0);
    setRootIsDecorated(false);
    setSelectionMode(NoSelection);
    setEditTriggers(NoEditTriggers);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding);
    setFrameShape(NoFrame);
    setVerticalScrollMode(ScrollPerPixel);
    setWordWrap(true);
    header()->setDefaultAlignment(Qt::AlignCenter);
    header()->setSectionsMovable(false);
    header()->setMinimumSectionSize(55);
    setColumnWidth(0, 90);
    setColumnWidth(1, 55); // the least: it stretches
    setItemDelegate(new PropertyDelegate(this));
    setStyleSheet(TreeStyle);
    connect(header(), &QHeaderView::sectionResized, this, &PropertyTree::updateRowHeights);
}

PropertyTree::Row* PropertyTree::addGroup(const QString& title, bool expanded)
{
    auto* group = new Row(this, {title});
    QFont bold = font();
    bold.setBold(true);
    group->setFont(0, bold);
    group->setBackground(0, PropertyDelegate::ReadOnlyColor);
    group->setFirstColumnSpanned(true);
    group->setExpanded(expanded);
    return group;
}

PropertyTree::Row* PropertyTree::addLabelledRow(Row* group, const QString& label)
{
    auto* row = new Row(group, {label});
    row->setToolTip(0, label);
    row->setBackground(0, PropertyDelegate::ReadOnlyColor);
    row->setBackground(1, PropertyDelegate::ReadOnlyColor);
    return row;
}

PropertyTree::Row* PropertyTree::addValue(Row* group, const QString& label, const QString& value,
                                          const QString& key)
{
    Row* row = addLabelledRow(group, label);
    row->setText(1, value);
    row->setToolTip(1, value);
    if (!key.isEmpty()) {
        row->setData(1, Qt::UserRole, key);
        m_valueRows[key] = row;
    }
    return row;
}

PropertyTree::Row* PropertyTree::addEditor(Row* group, const QString& label, QWidget* editor)
{
    Row* row = addLabelledRow(group, label);
    if (auto* edit = qobject_cast<QLineEdit*>(editor))
        edit->setAlignment(Qt::AlignCenter);
    editor->setAccessibleName(label);
    setItemWidget(row, 1, new PropertyCell(editor, {0, 0, 1, 1}));
    m_editorRows[editor] = row;
    editor->installEventFilter(this);
    colorCell(editor);
    return row;
}

QLineEdit* PropertyTree::addLineEdit(Row* group, const QString& label, const QString& objectName,
                                     const QString& text)
{
    auto* edit = new QLineEdit(text);
    edit->setObjectName(objectName);
    addEditor(group, label, edit);
    return edit;
}

QLineEdit* PropertyTree::addNumberEdit(Row* group, const QString& label, const QString& objectName,
                                       const QString& text)
{
    QLineEdit* edit = addLineEdit(group, label, objectName, text);
    edit->setInputMethodHints(Qt::ImhPreferNumbers);
    return edit;
}

PropertyTree::Row* PropertyTree::addWidgetRow(Row* group, QWidget* widget, int height)
{
    auto* row = new Row(group);
    row->setFirstColumnSpanned(true);
    row->setSizeHint(0, {0, height});
    setItemWidget(row, 0, new PropertyCell(widget, {3, 3, 4, 4}));
    return row;
}

QPushButton* PropertyTree::addButton(Row* group, const QString& text, const QString& icon,
                                     const QString& objectName)
{
    auto* button = new QPushButton(GnssIcon(icon), text);
    button->setObjectName(objectName);
    button->setCursor(Qt::PointingHandCursor);
    addWidgetRow(group, button, 38);
    return button;
}

PropertyMessage PropertyTree::addMessage(Row* group, const QString& label,
                                         const QString& objectName)
{
    QLabel* message = MakeTextLabel();
    message->setObjectName(objectName);
    message->setAlignment(Qt::AlignCenter);
    message->setStyleSheet("color:#a93631");
    return {message,
            label.isEmpty() ? addWidgetRow(group, message, 28) : addEditor(group, label, message)};
}

void PropertyTree::setValue(const QString& key, const QString& value)
{
    if (Row* row = findValueRow(key); row && row->text(1) != value) {
        row->setText(1, value);
        row->setToolTip(1, value);
        updateRowHeights();
    }
}

void PropertyTree::colorCell(QWidget* editor)
{
    const bool editable = editor->isEnabled() && !editor->property("readOnly").toBool() &&
                          !qobject_cast<QLabel*>(editor);
    m_editorRows.value(editor)->setBackground(1, editable ? QBrush()
                                                          : PropertyDelegate::ReadOnlyColor);
}

bool PropertyTree::eventFilter(QObject* watched, QEvent* event)
{
    const auto type = event->type();
    const bool changesLook = type == QEvent::EnabledChange || type == QEvent::ReadOnlyChange;
    if (changesLook && m_editorRows.contains(watched))
        colorCell(static_cast<QWidget*>(watched));
    return QTreeWidget::eventFilter(watched, event);
}

void PropertyTree::resizeEvent(QResizeEvent* event)
{
    QTreeWidget::resizeEvent(event);
    updateRowHeights();
}

} // namespace DuVazuVa
