#pragma once

#include "WorkbenchTest.h"
#include "workbench/WindowCommands.h"

namespace JqTest {

/// The shell alone, with blank views and no controllers, so that a test can take their places.
class ShellTest : public WorkbenchTest {
protected:
    Terrolan::WorkbenchContext& context() const override { return m_shell->context; }

private:
    struct Shell {
        QxRibbon::RibbonWindow window;
        Terrolan::WorkbenchContext context{window};
    };

    void makeWindow() override
    {
        m_shell = std::make_unique<Shell>();
        m_shell->window.resize(1200, 800);
        for (const auto view : Terrolan::AllViews)
            context().views.setView(view, new Terrolan::ViewWindow);
        Terrolan::BindWindowCommands(context());
        context().layers.loadSavedLayerConfiguration();
    }

    std::unique_ptr<Shell> m_shell;
};

} // namespace JqTest
