#pragma once

#include "DialogDriver.h"
#include "Errors.h"
#include "WindowEvents.h"
#include "shell/WorkbenchContext.h"
#include "workbench/MainWindow.h"

#include <QElapsedTimer>
#include <QMainWindow>
#include <QProgressDialog>

namespace JqBenchmark {

using namespace Terrolan;

/// Terrolan's window, at rest.
class Workbench {
public:
    Workbench()
    {
        window.context().window.show();
        JqShared::Require(JqTest::waitUntilExposed(*context().views.window(ViewKind::Planar)),
                          "no window");
        rest();
    }

    WorkbenchContext& context() const { return window.context(); }

    /// Until no load runs and no view has drawn for half a second.
    void rest() const
    {
        QElapsedTimer quiet, loaded;
        quiet.start();
        loaded.start();
        const QObject listener;
        for (const ViewKind view : AllViews)
            QObject::connect(context().views.window(view), &QOpenGLWindow::frameSwapped, &listener,
                             [&] { quiet.restart(); });
        const auto isResting = [&] {
            if (progress())
                loaded.restart();
            return loaded.hasExpired(500) && quiet.hasExpired(500);
        };
        JqShared::Require(JqTest::waitUntil(isResting, std::chrono::minutes(10)), "no rest");
    }

    QProgressDialog* progress() const { return context().window.findChild<QProgressDialog*>(); }

    MainWindow window;
};

/// Merging the strips of a large survey.
void AddMergeJobs();
/// Finding the buildings of a large surface model.
void AddBuildingJobs();

} // namespace JqBenchmark
