#include "hub/HubWindow.h"

#include "app/SuiteApplication.h"
#include "files/TextFile.h"
#include "forms/LogPane.h"
#include "hub/DocumentTabs.h"
#include "hub/HubRibbon.h"

#include <QCloseEvent>
#include <QDockWidget>
#include <QFileInfo>
#include <QStatusBar>

namespace Jq {
namespace {

constexpr int LogEntryLimit = 400;
constexpr int LogHeight = 160;
constexpr int StatusMessageMs = 5000;

} // namespace

struct HubWindow::Impl {
    DocumentTabs* tabs = new DocumentTabs;
    RoVuzizUi::LogPane* log = new RoVuzizUi::LogPane;
};

HubWindow::HubWindow(QWidget* parent) : RibbonWindow(parent), m(std::make_unique<Impl>())
{
    setWindowTitle("Jq 测绘");
    RoVuzizUi::PlaceOnScreen(*this, {1360, 700}, {1200, 600});
    setCentralWidget(m->tabs);

    m->log->setMaximumBlockCount(LogEntryLimit);
    m->log->setPlaceholderText("暂无日志");
    auto* dock = new QDockWidget("日志输出", this);
    dock->setFeatures(QDockWidget::NoDockWidgetFeatures); // no command could bring it back
    dock->toggleViewAction()->setVisible(false);
    dock->setWidget(m->log);
    addDockWidget(Qt::BottomDockWidgetArea, dock);
    resizeDocks({dock}, {LogHeight}, Qt::Vertical);

    statusBar()->showMessage("就绪");
    BuildRibbon(*this);
}

HubWindow::~HubWindow()
{
    delete m->tabs; // first, because a page may log while it stops its work
}

void HubWindow::logInfo(const QString& text)
{
    m->log->appendLog(text);
    statusBar()->showMessage(text.simplified(), StatusMessageMs);
}

void HubWindow::logWarning(const QString& text)
{
    m->log->appendWarning(text);
    statusBar()->showMessage(text.simplified(), StatusMessageMs);
}

void HubWindow::logError(const QString& text)
{
    m->log->appendError(text);
    statusBar()->showMessage(text.simplified(), StatusMessageMs);
}

void HubWindow::logGeneratedFile(const QString& path)
{
    logInfo(QString("已生成: %1").arg(QFileInfo(path).fileName()));
}

void HubWindow::logToolState(const QString& pattern, const QString& name)
{
    if (!name.isEmpty())
        logInfo(pattern.arg(name));
}

void HubWindow::openTextTab(const QString& path)
{
    QString error;
    const QString text = JqIO::ReadTextDetected(path, &error);
    if (!error.isEmpty())
        return logError(error);
    if (auto* shown = m->tabs->findChild<QPlainTextEdit*>(path)) { // written anew
        shown->setPlainText(text);
        return m->tabs->setCurrentWidget(shown);
    }
    auto* page = new QPlainTextEdit(m->tabs);
    page->setObjectName(path);
    page->setReadOnly(true);
    page->setLineWrapMode(QPlainTextEdit::NoWrap);
    page->setFont(QFont({"Noto Sans Mono CJK SC", "monospace"}, font().pointSize()));
    page->setPlainText(text);
    showTab(page, QFileInfo(path).fileName());
}

void HubWindow::closeEvent(QCloseEvent* event)
{
    if (m->tabs->closeAllPages())
        RibbonWindow::closeEvent(event);
    else
        event->ignore();
}

QWidget* HubWindow::documentArea() const
{
    return m->tabs;
}

void HubWindow::showTab(QWidget* page, const QString& title)
{
    m->tabs->showPage(page, title);
}

} // namespace Jq
