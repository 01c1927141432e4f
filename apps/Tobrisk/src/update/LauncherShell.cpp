#include "update/LauncherShell.h"

#include "MessageBox.h"
#include "ThemeChoice.h"
#include "app/Processes.h"
#include "update/LauncherPrograms.h"

#include <QApplication>
#include <QClipboard>
#include <QDir>
#include <QLockFile>
#include <QMenu>
#include <QShortcut>
#include <QStandardPaths>

#include <cstdio>

namespace Tobrisk {
namespace {

QString MenuLockPath()
{
    const QDir cache(QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation));
    cache.mkpath(".");
    return cache.filePath(LauncherId + ".lock");
}

} // namespace

LauncherShell::LauncherShell(int& argc, char** argv) : m_argc(argc), m_argv(argv) {}

LauncherShell::~LauncherShell() = default;

bool LauncherShell::startProgramProcess(const QString& path, const QStringList& arguments)
{
    return JqShared::StartDetached(path, arguments);
}

bool LauncherShell::showBox(BoxKind kind, const QString& title, const QString& text)
{
    if (!openDisplay()) {
        std::fprintf(stderr, "%s\n", qUtf8Printable(text));
        return false;
    }
    SuiteLook::MessageBox box(
        kind == BoxKind::Warning ? QMessageBox::Warning : QMessageBox::Information, title, text);
    // Qt's boxes copy their text on Ctrl+C only on Windows.
    new QShortcut(QKeySequence::Copy, &box, [&] { QApplication::clipboard()->setText(text); });
    box.exec();
    return true;
}

std::optional<QStringList> LauncherShell::showMenu(const QList<MenuItem>& items)
{
    if (!openDisplay())
        return std::nullopt;
    // A second menu, of an impatient click, could take neither mouse nor keyboard and would stay.
    QLockFile onlyMenu(MenuLockPath());
    if (!onlyMenu.tryLock(0) && onlyMenu.error() == QLockFile::LockFailedError)
        return QStringList();
    QMenu menu;
    for (const MenuItem& item : items) {
        // What follows a tab stands in a second column.
        const QString text =
            item.purpose.isEmpty() ? item.caption : item.caption + '\t' + item.purpose;
        if (text.isEmpty())
            menu.addSeparator();
        else
            menu.addAction(text)->setData(item.arguments);
    }
    // The menu measures its items by their own fonts, not by what the style makes of a default.
    QFont bold = menu.font();
    bold.setBold(true);
    menu.actions().first()->setFont(bold);
    menu.setDefaultAction(menu.actions().first());
    const QAction* chosen = menu.exec(QCursor::pos());
    return chosen ? chosen->data().toStringList() : QStringList();
}

bool LauncherShell::openDisplay()
{
    // Qt ends the process when it finds no display.
    if (qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") &&
        qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        return false;
    if (!m_application) {
        m_application = std::make_unique<QApplication>(m_argc, m_argv);
        SuiteLook::ApplyToApplication();
    }
    return true;
}

} // namespace Tobrisk
