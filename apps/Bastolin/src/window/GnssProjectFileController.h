#pragma once

#include "window/GnssContext.h"

#include <QElapsedTimer>

#include <optional>

namespace DuVazuVa {

/// New, open, save and the question about unsaved changes. Whatever fails or is cancelled leaves
/// the open project, its path and its modified mark as they were.
class GnssProjectFileController : public QObject {
public:
    /// `workspace` is disabled from the start of an open until there is something to show.
    GnssProjectFileController(GnssContext& context, QWidget& workspace);

    /// Asks about unsaved changes, then starts the open job; false when refused.
    bool openProject(const QString& path);
    /// Ends the main job and asks about unsaved changes; false keeps the window open.
    bool prepareToClose();

private:
    bool confirmSaveChanges();
    /// `name` is what a new project is to be called. Asks until the folder can take a project.
    QString chooseProjectPath(const QString& title, const QString& name);
    void newProject();
    bool saveProject(bool underNewName);
    /// Asks before a save elsewhere of a project whose folder is no longer there.
    bool mayLeaveDataBehind(const QString& path);
    void chooseAndOpen();
    void noteProjectFile(const QString& path);

    bool openAsync(const QString& path);
    void showPreview(JqWorkflow::GnssProjectController preview);
    void discardPreview();
    void finishOpen(JqWorkflow::OpenedProject opened, const QString& path, std::uint64_t revision);
    void warnAboutOpenedProject();
    /// For a damaged project file whose state before the last save is sound.
    void offerPreviousSave(const QString& path, const QString& error, const QDateTime& saved);
    QString elapsedSeconds() const;

    GnssContext& m_context;
    GnssStateController& m_state;
    QWidget& m_workspace;
    QElapsedTimer m_openStopwatch;
    std::optional<JqWorkflow::GnssProjectController> m_backup; // while a preview is shown
};

} // namespace DuVazuVa
