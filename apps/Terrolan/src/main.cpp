#include "app/SuiteApplication.h"
#include "workbench/MainWindow.h"
#include "workbench/WorkbenchStart.h"

#include <cstdio>
#include <cstdlib>

namespace {

int runInteractively(Terrolan::MainWindow& window)
{
    const auto endProgram = [] {
        QApplication::closeAllWindows();
        QApplication::exit(0);
    };
    QObject::connect(&window, &Terrolan::MainWindow::closed, qApp, endProgram,
                     Qt::QueuedConnection);
    window.showWhenFirstFrameReady();
    const int code = QApplication::exec();
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return code;
}

int runWorkbench()
{
    Terrolan::MainWindow window;
    if (Terrolan::selfTestSamples(QApplication::arguments()))
        return Terrolan::reportSelfTest(false, "此版本不含点云图层自检。");
    return runInteractively(window);
}

} // namespace

int main(int argc, char** argv)
{
    const RoVuzizUi::SuiteApplication application(argc, argv);
    Terrolan::prepareWorkbenchProcess();
    const int code = runWorkbench();
    // All is saved. The static objects of OpenSceneGraph, GDAL and the GL driver have no safe
    // order of destruction, so they are left to the system.
    std::fflush(nullptr);
    std::_Exit(code);
}
