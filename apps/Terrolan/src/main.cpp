#include "app/SuiteApplication.h"
#include "selftest/Scenarios.h"
#include "selftest/SelfTestReport.h"
#include "workbench/MainWindow.h"
#include "workbench/WorkbenchStart.h"

#include <cstdio>
#include <cstdlib>

namespace {

int runInteractively()
{
    Terrolan::MainWindow window;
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

int runSelfTest(const QStringList& samples)
{
    Terrolan::removeSelfTestReport();
    Terrolan::MainWindow window;
    QString error;
    const bool passed = Terrolan::runPointCloudLayerRegression(
        {window.context(), window.controllers(), samples}, error);
    return Terrolan::reportSelfTest(passed, error);
}

} // namespace

int main(int argc, char** argv)
{
    const RoVuzizUi::SuiteApplication application(argc, argv);
    Terrolan::prepareWorkbenchProcess();
    const auto samples = Terrolan::selfTestSamples(QApplication::arguments());
    const int code = samples ? runSelfTest(*samples) : runInteractively();
    // All is saved. The static objects of OpenSceneGraph, GDAL and the GL driver have no safe
    // order of destruction, so they are left to the system.
    std::fflush(nullptr);
    std::_Exit(code);
}
