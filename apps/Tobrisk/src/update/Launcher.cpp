#include "update/Launcher.h"

#include "update/DesktopFolder.h"

#include <QDir>

namespace Tobrisk {
namespace {

enum LauncherExitCode {
    NotStarted = 2,
    ShortcutFailed = 3,
    HubMissing = 4,
    UnknownProgram = 5,
    NoMenu = 6,
    NoProperties = 7,
    SelfTestFailed = 60,
};

} // namespace

Launcher::Launcher(const QString& launcherPath, ILauncherShell& shell)
    : m_launcherPath(launcherPath), m_shell(shell)
{
}

int Launcher::run(const QStringList& arguments)
{
    const QString first = arguments.value(0);
    if (first == "--self-test")
        return RunLauncherSelfTest() ? 0 : SelfTestFailed;
    if (first == "--properties")
        return showLauncherProperties();
    if (first == "--create-desktop-shortcut")
        return createDesktopShortcut();
    if (first == "--remove-desktop-shortcut")
        return removeDesktopShortcut();
    if (first == "--check-updates")
        return checkForUpdates();
    if (const auto at = arguments.indexOf("--launch"); at >= 0 && at + 1 < arguments.size())
        return launchById(arguments[at + 1]);
    if (first == "--launch-last")
        return launchTableProgram(LastProgramEntry());
    return showProgramMenu();
}

int Launcher::launchTableProgram(const LauncherProgram& program)
{
    const bool isHub = program.id == "Jq";
    QStringList arguments;
    if (isHub)
        arguments = {"--launcher-startup", "--restart-target", program.relativePath};
    if (!m_shell.startProgramProcess(pathOf(program), arguments)) {
        m_shell.showBox(BoxKind::Warning, SuiteTitle, "未找到或无法启动：\n" + pathOf(program));
        return NotStarted;
    }
    if (!isHub && program.id != "Bastolin")
        startHubUpdateCheck(program, false);
    StoreLastProgram(program);
    RepairDesktopFolder(m_launcherPath);
    return 0;
}

int Launcher::launchById(const QString& id)
{
    if (const LauncherProgram* program = FindProgram(id))
        return launchTableProgram(*program);
    m_shell.showBox(BoxKind::Warning, SuiteTitle, "指定的软件不存在。");
    return UnknownProgram;
}

int Launcher::checkForUpdates()
{
    if (startHubUpdateCheck(LastProgramEntry(), true))
        return 0;
    m_shell.showBox(BoxKind::Warning, "检查更新", "未找到 Jq 公共更新检查程序。");
    return HubMissing;
}

int Launcher::showProgramMenu()
{
    const MenuItem separator;
    QList<MenuItem> items{{"启动上次使用的软件", {"--launch-last"}}, separator};
    for (const LauncherProgram& program : LauncherPrograms())
        items.append({program.caption, {"--launch", program.id}, program.purpose});
    items += {separator, {"检查更新", {"--check-updates"}}, separator, {"属性", {"--properties"}}};

    const auto chosen = m_shell.showMenu(items);
    if (!chosen)
        return NoMenu;
    return chosen->isEmpty() ? 0 : run(*chosen);
}

int Launcher::showLauncherProperties()
{
    if (m_launcherPath.isEmpty()) {
        m_shell.showBox(BoxKind::Warning, SuiteTitle, "无法读取启动器位置。");
        return NoProperties;
    }
    const QFileInfo file(m_launcherPath);
    const QString text =
        QString("文件名：%1\n\n目标：\n%2\n\n所在文件夹：\n%3\n\n按 Ctrl+C 可复制此窗口的信息。")
            .arg(file.fileName(), m_launcherPath, file.path());
    return m_shell.showBox(BoxKind::Information, "Jq 测绘 — 启动器属性", text) ? 0 : NoProperties;
}

int Launcher::createDesktopShortcut()
{
    const bool created = RegisterDesktopFolder(m_launcherPath);
    return report(created, "创建桌面快捷方式",
                  created ? "创建桌面快捷方式成功。"
                          : "创建桌面快捷方式失败，请使用管理员权限重试。");
}

int Launcher::removeDesktopShortcut()
{
    const bool removed = UnregisterDesktopFolder();
    return report(removed, "移除桌面快捷方式",
                  removed ? "移除桌面快捷方式成功。"
                          : "移除桌面快捷方式失败，请使用管理员权限重试。");
}

int Launcher::report(bool succeeded, const QString& title, const QString& text)
{
    m_shell.showBox(succeeded ? BoxKind::Information : BoxKind::Warning, title, text);
    return succeeded ? 0 : ShortcutFailed;
}

bool Launcher::startHubUpdateCheck(const LauncherProgram& restartTarget, bool manual)
{
    QStringList arguments{"--background-update-check", "--restart-target",
                          restartTarget.relativePath};
    if (manual)
        arguments << "--manual-update-check";
    return m_shell.startProgramProcess(pathOf(LauncherPrograms().first()), arguments);
}

QString Launcher::pathOf(const LauncherProgram& program) const
{
    return QFileInfo(m_launcherPath).dir().filePath(program.relativePath);
}

} // namespace Tobrisk
