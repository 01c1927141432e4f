#pragma once

#include <QHash>
#include <QTreeWidget>

class QLabel;
class QLineEdit;
class QPushButton;

namespace DuVazuVa {

/// A row that tells the user why an edit isn't taken. It grows with its text.
struct PropertyMessage {
    QLabel* label = nullptr;
    QTreeWidgetItem* row = nullptr;
    bool hiddenWhenEmpty = false;

    void setText(const QString& text) const;
};

/// The two columns of the property area: groups of rows, whose value is a wrapped text or a live
/// editing widget. It owns all rows and widgets that are added.
class PropertyTree : public QTreeWidget {
    Q_OBJECT
public:
    using Row = QTreeWidgetItem;

    explicit PropertyTree(QWidget* parent = nullptr);

    Row* addGroup(const QString& title, bool expanded = true);
    /// With a key, `setValue` finds the row again.
    Row* addValue(Row* group, const QString& label, const QString& value, const QString& key = {});
    /// The cell is white while the editor can be changed.
    Row* addEditor(Row* group, const QString& label, QWidget* editor);
    QLineEdit* addLineEdit(Row* group, const QString& label, const QString& objectName,
                           const QString& text = {});
    /// For a number or an angle, which the first click selects.
    QLineEdit* addNumberEdit(Row* group, const QString& label, const QString& objectName,
                             const QString& text = {});
    /// Over the whole row.
    QPushButton* addButton(Row* group, const QString& text, const QString& icon,
                           const QString& objectName = {});
    /// Over the whole row when the label is empty.
    PropertyMessage addMessage(Row* group, const QString& label, const QString& objectName);

    /// Null when no row has the key.
    Row* findValueRow(const QString& key) const { return m_valueRows.value(key); }
    void setValue(const QString& key, const QString& value);

    /// Measures the rows again, once the event loop is reached.
    void updateRowHeights() { scheduleDelayedItemsLayout(); }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    Row* addLabelledRow(Row* group, const QString& label);
    Row* addWidgetRow(Row* group, QWidget* widget, int height);
    void colorCell(QWidget* editor);

    QHash<const QObject*, Row*> m_editorRows;
    QHash<QString, Row*> m_valueRows;
};

} // namespace DuVazuVa
