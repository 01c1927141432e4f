#pragma once

#include "RibbonWindow.h"

#include <QDialog>

#include <memory>

namespace Jq {

/// What the log says around a modal tool.
struct ToolLog {
    /// For "已打开 …" and "已关闭 …"; without it there are no such lines.
    QString name = {};
    /// "已生成: …" for each of the dialog's generatedFiles().
    bool listsFiles = false;
};

/// The hub: ribbon, document tabs and log. It knows no tool; each area adds its ribbon page
/// (HubRibbon.h) and opens its tools through the functions here. A tool's signals
/// logInfo(QString), logWarning(QString) and logError(QString), where it has them, reach the log.
class HubWindow : public QxRibbon::RibbonWindow {
    Q_OBJECT
public:
    explicit HubWindow(QWidget* parent = nullptr);
    ~HubWindow() override;

    /// Into the log, and for five seconds into the status bar.
    void logInfo(const QString& text);
    void logWarning(const QString& text);
    void logError(const QString& text);
    /// "已生成: " and the file's name.
    void logGeneratedFile(const QString& path);

    /// Runs a dialog that has this window as parent:
    /// `hub.runModalTool(Dl502OneWayBbffDialog(&hub), {"DL502 往测手簿", true});`
    template <class Dialog>
    void runModalTool(Dialog&& dialog, const ToolLog& log = {})
    {
        logToolState("已打开 %1", log.name);
        connectLog(dialog);
        dialog.exec();
        if constexpr (requires { dialog.generatedFiles(); }) {
            if (log.listsFiles)
                for (const QString& path : dialog.generatedFiles())
                    logGeneratedFile(path);
        }
        logToolState("已关闭 %1", log.name);
    }

    /// A further page of this class in a tab of its own; it lives until the tab is closed.
    template <class Page>
    Page* openTabTool(const QString& tabTitle, const QString& logName)
    {
        logToolState("已打开 %1", logName);
        auto* page = new Page(documentArea());
        connectLog(*page);
        showTab(page, tabTitle);
        return page;
    }

    /// Shows a written text file read-only, in a tab named after it; written again, in the same.
    void openTextTab(const QString& path);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    template <class Tool>
    void connectLog(Tool& tool)
    {
        if constexpr (requires { &Tool::logInfo; })
            connect(&tool, &Tool::logInfo, this, &HubWindow::logInfo);
        if constexpr (requires { &Tool::logWarning; })
            connect(&tool, &Tool::logWarning, this, &HubWindow::logWarning);
        if constexpr (requires { &Tool::logError; })
            connect(&tool, &Tool::logError, this, &HubWindow::logError);
    }
    void logToolState(const QString& pattern, const QString& name);
    QWidget* documentArea() const;
    void showTab(QWidget* page, const QString& title);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Jq
