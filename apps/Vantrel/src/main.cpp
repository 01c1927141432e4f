#include "ThemeChoice.h"
#include "app/ChineseQtTexts.h"
#include "update/ApplyMode.h"
#include "update/CheckMode.h"
#include "update/UpdaterSelfTest.h"
#include "update/UpdaterSettings.h"

#include <QApplication>

namespace Vantrel {
namespace {

int UpdaterMain(int argc, char** argv)
{
    QStringList arguments;
    for (int i = 1; i < argc; ++i)
        arguments << QString::fromLocal8Bit(argv[i]);
    ApplyUpdaterIdentity();
    if (arguments.contains("--self-test"))
        return RunUpdaterSelfTest();

    QApplication application(argc, argv);
    JqShared::UseChineseQtTexts();
    SuiteLook::ApplyToApplication();
    // One box follows another; closing it must not end the event loops of a download.
    QApplication::setQuitOnLastWindowClosed(false);
    UpdaterUi ui;
    const QString pendingPath = OptionValue(arguments, "--apply");
    if (pendingPath.isEmpty())
        return RunUpdateCheck(arguments, ui);
    return ApplyPendingUpdate({.pendingPath = pendingPath,
                               .installRoot = OptionValue(arguments, "--install-root"),
                               .allowUnsigned = arguments.contains("--allow-unsigned")},
                              ui);
}

} // namespace
} // namespace Vantrel

int main(int argc, char** argv)
{
    return Vantrel::UpdaterMain(argc, argv);
}
