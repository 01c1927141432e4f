#include "app/SuiteApplication.h"
#include "selftest/Scenarios.h"
#include "selftest/SelfTestReport.h"
#include "workbench/MainWindow.h"
#include "workbench/WorkbenchStart.h"

#include <cstdio>
#include <cstdlib>

namespace {

int RunInteractively()
{
    Terrolan::MainWindow window;
    bool isClosed = false; // perhaps before there is an event loop that could be left
    const auto endProgram = [&] {
        isClosed = true;
        QApplication::closeAllWindows();
        QApplication::exit(0);
    };
    QObject::connect(&window, &Terrolan::MainWindow::closed, qApp, endProgram,
                     Qt::QueuedConnection);
    window.showWhenFirstFrameReady();
    const int code = isClosed ? 0 : QApplication::exec();
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return code;
}

int RunSelfTest(const QStringList& samples)
{
    Terrolan::RemoveSelfTestReport();
    Terrolan::MainWindow window;
    QString error;
    const bool passed = Terrolan::RunPointCloudLayerRegression(
        {window.context(), window.controllers(), samples}, error);
    return Terrolan::ReportSelfTest(passed, error);
}

} // namespace

int main(int argc, char** argv)
{
    const RoVuzizUi::SuiteApplication application(argc, argv);
    Terrolan::PrepareWorkbenchProcess();
    const auto samples = Terrolan::SelfTestSamples(QApplication::arguments());
    const int code = samples ? RunSelfTest(*samples) : RunInteractively();
    // All is saved. The static objects of OpenSceneGraph, GDAL and the GL driver have no safe
    // order of destruction, so they are left to the system.
    std::fflush(nullptr);
    std::_Exit(code);
}
