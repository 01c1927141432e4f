#include "WindowEvents.h"

#include "DialogDriver.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QSignalSpy>
#include <gtest/gtest.h>

namespace JqTest {

bool waitUntilExposed(const QWindow& window)
{
    return waitUntil([&] { return window.isExposed(); });
}

bool waitUntilExposed(const QWidget& widget)
{
    const QWindow* window = widget.window()->windowHandle();
    return window && waitUntilExposed(*window);
}

void runQueuedCalls()
{
    QCoreApplication::processEvents();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

void dropFiles(QWidget& widget, const QStringList& paths)
{
    QList<QUrl> urls;
    for (const QString& path : paths)
        urls << QUrl::fromLocalFile(path);
    QMimeData data;
    data.setUrls(urls);
    const auto actions = Qt::CopyAction | Qt::MoveAction;
    QDragEnterEvent enter({}, actions, &data, Qt::LeftButton, Qt::ShiftModifier);
    enter.ignore();
    QApplication::sendEvent(&widget, &enter);
    EXPECT_TRUE(enter.isAccepted());
    QDropEvent drop({}, actions, &data, Qt::LeftButton, Qt::ShiftModifier);
    QApplication::sendEvent(&widget, &drop);
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction) << "the files stay where they are";
    runQueuedCalls();
}

void finishLayout(const QWidget& window)
{
    runQueuedCalls();
    // The window system answers in order: when it has confirmed this size, it has confirmed all.
    QWindow probe(window.windowHandle());
    probe.resize(1, 1);
    probe.create();
    const QSignalSpy confirmed(&probe, &QWindow::widthChanged);
    probe.resize(2, 2);
    EXPECT_TRUE(waitUntil([&] { return confirmed.contains(QVariantList{2}); }));
    runQueuedCalls();
}

} // namespace JqTest
