#pragma once

#include <QStyledItemDelegate>

class QTreeView;

namespace DuVazuVa {

/// Paints a property tree as a grid of centred, wrapped texts, and makes each row as high as its
/// text or message needs. Rows carry the colours below; it turns them for the dark theme.
class PropertyDelegate : public QStyledItemDelegate {
public:
    static constexpr QColor ReadOnlyColor{0xed, 0xf3, 0xfa};
    static constexpr QColor QuietTextColor{0x55, 0x55, 0x55};
    static constexpr QColor AlertTextColor{0xa9, 0x36, 0x31};

    explicit PropertyDelegate(QTreeView* tree);

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;

protected:
    bool editorEvent(QEvent* event, QAbstractItemModel* model, const QStyleOptionViewItem& option,
                     const QModelIndex& index) override;

private:
    void paintArrow(QPainter* painter, const QStyleOptionViewItem& option, bool open) const;

    QTreeView* m_tree;
};

} // namespace DuVazuVa
