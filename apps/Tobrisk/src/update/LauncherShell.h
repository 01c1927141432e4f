#pragma once

#include <QStringList>

#include <memory>
#include <optional>

class QApplication;

namespace Tobrisk {

enum class BoxKind { Information, Warning };

struct MenuItem {
    QString caption;       // empty: a separator
    QStringList arguments; // the command line that does the same
    QString purpose = {};
};

/// What the launcher shows and starts.
class ILauncherShell {
public:
    virtual ~ILauncherShell() = default;
    /// Detached, in the program's own folder.
    virtual bool startProgramProcess(const QString& path, const QStringList& arguments) = 0;
    /// False when it can't be shown.
    virtual bool showBox(BoxKind kind, const QString& title, const QString& text) = 0;
    /// At the mouse cursor, the first item as the default. Returns the chosen item's arguments,
    /// none for a dismissed menu, and nothing at all when it can't be shown.
    virtual std::optional<QStringList> showMenu(const QList<MenuItem>& items) = 0;
};

/// Connects to the display only when there is something to show, so a program starts without one.
/// Where there is no display, the text of a box goes to the error stream.
class LauncherShell final : public ILauncherShell {
public:
    LauncherShell(int& argc, char** argv);
    ~LauncherShell() override;

    bool startProgramProcess(const QString& path, const QStringList& arguments) override;
    bool showBox(BoxKind kind, const QString& title, const QString& text) override;
    std::optional<QStringList> showMenu(const QList<MenuItem>& items) override;

private:
    bool openDisplay();

    int& m_argc;
    char** m_argv;
    std::unique_ptr<QApplication> m_application;
};

} // namespace Tobrisk
