#pragma once

#include "RibbonWindow.h"

#include <memory>

namespace Terrolan {

struct Controllers;
struct WorkbenchContext;

/// The map workbench. It only builds, shows and closes; the work is its controllers'.
class MainWindow : public QxRibbon::RibbonWindow {
    Q_OBJECT

public:
    explicit MainWindow(QWidget* parent = nullptr);
    ~MainWindow() override;

    /// Maximised, and transparent until the planar view has drawn, or for 5 s at most.
    void showWhenFirstFrameReady();

    WorkbenchContext& context() const { return *m_context; }
    Controllers& controllers() const { return *m_controllers; }

signals:
    /// The layers are saved and the scene is shut down.
    void closed();

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    std::unique_ptr<WorkbenchContext> m_context;
    std::unique_ptr<Controllers> m_controllers;
};

} // namespace Terrolan
