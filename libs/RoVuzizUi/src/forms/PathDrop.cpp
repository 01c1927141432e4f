#include "forms/PathDrop.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QClipboard>
#include <QDir>
#include <QDropEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QUrl>

namespace RoVuzizUi {
namespace {

QStringList LocalPaths(const QMimeData* data)
{
    QStringList paths;
    for (const QUrl& url : data ? data->urls() : QList<QUrl>())
        if (url.isLocalFile())
            paths << QDir::cleanPath(url.toLocalFile());
    return paths;
}

/// A drop also reaches a window behind a question or the progress of a run.
bool IsWorkable(const QWidget& widget)
{
    const QWidget* modal = QApplication::activeModalWidget();
    return widget.isEnabled() && (!modal || modal == widget.window());
}

class PathReceiver : public QObject {
public:
    PathReceiver(QWidget* widget, std::function<void(const QStringList&)> take)
        : QObject(widget), m_widget(*widget), m_take(std::move(take))
    {
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        const auto type = event->type();
        const bool isPaste = type == QEvent::KeyPress &&
                             static_cast<QKeyEvent*>(event)->matches(QKeySequence::Paste);
        const bool isDrag =
            type == QEvent::DragEnter || type == QEvent::DragMove || type == QEvent::Drop;
        if (!(isPaste || isDrag) || !m_widget.acceptDrops() || !IsWorkable(m_widget))
            return false;
        auto* drag = isDrag ? static_cast<QDropEvent*>(event) : nullptr;
        const QStringList paths =
            LocalPaths(drag ? drag->mimeData() : QApplication::clipboard()->mimeData());
        if (paths.isEmpty())
            return false;
        if (drag) {
            drag->setDropAction(Qt::CopyAction); // a move might delete them where they come from
            drag->accept();
        }
        // Later, since the file manager waits for the end of the drop, and a question may follow.
        if (type == QEvent::Drop) {
            QMetaObject::invokeMethod(
                this, [this, paths] { m_take(paths); }, Qt::QueuedConnection);
        } else if (isPaste) {
            if (auto* list = qobject_cast<QPlainTextEdit*>(&m_widget))
                list->textCursor().removeSelectedText(); // as any paste does
            m_take(paths);
        }
        return true;
    }

private:
    QWidget& m_widget;
    std::function<void(const QStringList&)> m_take;
};

} // namespace

void TakePaths(QWidget* widget, std::function<void(const QStringList&)> take)
{
    auto* receiver = new PathReceiver(widget, std::move(take));
    widget->setAcceptDrops(true);
    widget->installEventFilter(receiver);
    if (const auto* area = qobject_cast<QAbstractScrollArea*>(widget))
        area->viewport()->installEventFilter(receiver);
}

} // namespace RoVuzizUi
