#pragma once

#include "gnss/DroneFlightRecords.h"

#include <QObject>
#include <QStringList>

#include <functional>
#include <vector>

class QAction;

namespace QxRibbon {
class RibbonPage;
class RibbonWindow;
} // namespace QxRibbon

namespace DuVazuVa {

class GnssSelectionController;
class GnssStateController;
struct GnssCommand;

/// Builds the ribbon from the table in GnssCommands.cpp, and keeps its commands enabled as the
/// table says. What a command does is bound by the controller that owns it. A name that isn't in
/// the table throws std::logic_error.
class GnssRibbon : public QObject {
    Q_OBJECT
public:
    GnssRibbon(QxRibbon::RibbonWindow& window, GnssStateController& state,
               GnssSelectionController& selection);

    /// `run` isn't called without a project, unless the command works without one.
    void bind(const QString& name, std::function<void()> run);
    /// As a click does: nothing while the command is disabled.
    void trigger(const QString& name);
    QAction* action(const QString& name) const;
    QStringList unboundCommands() const;

    /// Where the theme's commands go.
    QxRibbon::RibbonPage* viewPage() const { return m_viewPage; }
    /// Follows every refresh and selection by itself.
    void updateEnabled();

private:
    struct Entry {
        const GnssCommand* command;
        QAction* action;
        std::function<void()> run;
    };

    std::size_t indexOf(const QString& name) const;
    void addApplicationMenu(QxRibbon::RibbonWindow& window);
    void run(std::size_t index);
    bool isAvailable(const GnssCommand& command);
    const JqDomain::Gnss::DronePhotoFlags& photoFlags();

    GnssStateController& m_state;
    GnssSelectionController& m_selection;
    std::vector<Entry> m_entries;
    QxRibbon::RibbonPage* m_viewPage = nullptr;
    JqDomain::Gnss::DronePhotoFlags m_photoFlags;
    std::uint64_t m_photoFlagsVersion = 0;
};

} // namespace DuVazuVa
