#include "app/SuiteApplication.h"
#include "results/WebEngineReportBrowser.h"
#include "window/GnssAdjustmentWindow.h"

#include <QCommandLineParser>
#include <QTimer>

namespace {

QString ReadProjectOption(const QCoreApplication& application)
{
    QCommandLineParser parser;
    parser.setApplicationDescription("GNSS数据处理");
    parser.addHelpOption();
    parser.addOption({"project", "启动后打开指定控制网工程", "path"});
    parser.addPositionalArgument("工程", "可选 .vezevo 工程文件", "[工程]");
    parser.process(application);
    const QString path = parser.value("project");
    return path.isEmpty() ? parser.positionalArguments().value(0) : path;
}

} // namespace

int main(int argc, char** argv)
{
    DuVazuVa::PrepareReportBrowser();
    RoVuzizUi::SuiteApplication application(argc, argv);
    QApplication::setApplicationName("Bastolin");
    QApplication::setOrganizationName("RoVuziz");
    const QString path = ReadProjectOption(application);

    DuVazuVa::GnssAdjustmentWindow window;
    DuVazuVa::InstallReportBrowser(window.context());
    window.setWindowState(Qt::WindowMaximized);
    if (!path.isEmpty())
        QTimer::singleShot(0, &window, [&] { window.OpenProjectFile(path); });
    return application.run(window);
}
