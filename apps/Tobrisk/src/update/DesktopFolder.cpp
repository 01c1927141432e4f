#include "update/DesktopFolder.h"

#include "SuiteLogo.h"
#include "files/AtomicFile.h"
#include "files/TextFile.h"
#include "update/LauncherPrograms.h"

#include <QDir>
#include <QRegularExpression>
#include <QStandardPaths>

#include <algorithm>

namespace Tobrisk {
namespace {

struct ShellVerb {
    QString key; // letters, digits and '-' only
    QString caption;
    QString arguments;
};

QList<ShellVerb> ShellVerbs()
{
    QList<ShellVerb> verbs{{"open", "启动上次使用的软件", "--launch-last"}};
    int order = 10;
    for (const LauncherProgram& program : LauncherPrograms())
        verbs.append({QString::number(order++) + '-' + program.id, "启动 " + program.caption,
                      "--launch " + program.id});
    verbs.append({"90-check-updates", "检查更新", "--check-updates"});
    verbs.append({"properties", "属性", "--properties"});
    return verbs;
}

QString EscapedValue(QString text)
{
    return text.replace('\\', "\\\\")
        .replace('\n', "\\n")
        .replace('\r', "\\r")
        .replace('\t', "\\t");
}

/// An Exec line is read twice: as a value of the file, then as a command with quotes and % codes.
QString QuotedProgram(QString path)
{
    path.replace(QRegularExpression(R"((["`$\\]))"), R"(\\1)").replace('%', "%%");
    return EscapedValue('"' + path + '"');
}

/// The launcher that an entry starts; empty when it isn't one of ours.
QString ProgramOf(const QString& entry)
{
    static const QRegularExpression exec(R"re(^Exec="(.*)" --launch-last$)re",
                                         QRegularExpression::MultilineOption);
    static const QRegularExpression escaped(R"(\\(.))");
    return exec.match(entry)
        .captured(1)
        .replace(R"(\\)", R"(\)")
        .replace(escaped, R"(\1)")
        .replace("%%", "%");
}

QString DesktopEntry(const QString& launcherPath)
{
    const QString program = QuotedProgram(launcherPath);
    QString keys;
    QString actions;
    for (const ShellVerb& verb : ShellVerbs()) {
        keys += verb.key + ';';
        actions += QString("\n[Desktop Action %1]\nName=%2\nExec=%3 %4\n")
                       .arg(verb.key, verb.caption, program, verb.arguments);
    }
    return QString("[Desktop Entry]\n"
                   "Type=Application\n"
                   "Name=%1\n"
                   "Comment=Jq 测绘软件套件，单击鼠标右键可选择启动软件\n"
                   "Icon=%4\n"
                   "Exec=%2 --launch-last\n"
                   "Terminal=false\n"
                   "Categories=Science;Geography;\n"
                   "Actions=%3\n%5")
        .arg(SuiteTitle, program, keys, LauncherId, actions);
}

/// Where desktops look for the icon of that name.
QString IconPath()
{
    return QDir(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation))
        .filePath("icons/hicolor/scalable/apps/" + LauncherId + ".svg");
}

bool SaveIcon()
{
    const auto logo = JqIO::ReadFileBytes(SuiteLook::LogoPath);
    return logo && JqIO::EnsureParentDirectory(IconPath()) &&
           JqIO::SaveFile(IconPath(), *logo) == JqIO::SaveOutcome::Saved;
}

/// In the application menu, and on the desktop where the user has one.
QStringList EntryPaths()
{
    QStringList folders{QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation)};
    const QDir desktop(QStandardPaths::writableLocation(QStandardPaths::DesktopLocation));
    if (desktop.exists() && desktop != QDir::home())
        folders << desktop.path();
    QStringList paths;
    for (const QString& folder : folders)
        paths << QDir(folder).filePath(LauncherId + ".desktop");
    return paths;
}

} // namespace

bool RegisterDesktopFolder(const QString& launcherPath)
{
    if (!QFile::exists(launcherPath))
        return false;
    const QByteArray entry = DesktopEntry(launcherPath).toUtf8();
    const bool written =
        SaveIcon() && std::ranges::all_of(EntryPaths(), [&](const QString& path) {
            // Desktops run an entry on a double click only when it is executable.
            return JqIO::EnsureParentDirectory(path) &&
                   JqIO::SaveFile(path, entry) == JqIO::SaveOutcome::Saved &&
                   QFile::setPermissions(path, QFile::permissions(path) | QFile::ExeOwner);
        });
    if (!written)
        UnregisterDesktopFolder();
    return written;
}

void RepairDesktopFolder(const QString& launcherPath)
{
    const bool leadsNowhere = std::ranges::any_of(EntryPaths(), [](const QString& path) {
        const QString program = ProgramOf(JqIO::ReadFileBytes(path).value_or(QByteArray()));
        return !program.isEmpty() && !QFile::exists(program);
    });
    if (leadsNowhere)
        RegisterDesktopFolder(launcherPath);
}

bool UnregisterDesktopFolder()
{
    bool removed = true;
    for (const QString& path : EntryPaths() + QStringList{IconPath()})
        if (QFile::exists(path) && !QFile::remove(path))
            removed = false;
    return removed;
}

} // namespace Tobrisk
