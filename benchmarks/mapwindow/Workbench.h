#pragma once

#include "DialogDriver.h"
#include "Errors.h"
#include "ModalAnswers.h"
#include "WindowEvents.h"
#include "shell/WorkbenchContext.h"
#include "workbench/MainWindow.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QMainWindow>
#include <QProgressDialog>
#include <QWheelEvent>

namespace JqBenchmark {

using namespace Terrolan;

inline void TurnWheel(QWindow& window)
{
    const QPointF at(window.width() / 3.0, window.height() / 3.0);
    for (int turn = 0; turn < 3; ++turn) {
        QWheelEvent event(at, window.mapToGlobal(at), {}, {0, 120}, {}, {}, Qt::NoScrollPhase,
                          false);
        QCoreApplication::sendEvent(&window, &event);
    }
}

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

    /// Only begins it.
    void load(JqTest::ModalAnswers& answers, Command command, const QStringList& paths) const
    {
        answers.chooseAll(paths);
        if (command == Command::LoadKmlToPlanar || command == Command::LoadKmlToProjected)
            answers.inDialog([](QDialog& dialog) { JqTest::press(dialog, "直接采用推荐坐标系"); });
        context().commands.action(command).trigger();
    }

    QProgressDialog* progress() const { return context().window.findChild<QProgressDialog*>(); }

    MainWindow window;
};

/// Merging the strips of a large survey.
void AddMergeJobs();
/// Finding the buildings of a large surface model.
void AddBuildingJobs();
/// Showing a village's plots over an oblique model.
void AddPlotJobs();

} // namespace JqBenchmark
