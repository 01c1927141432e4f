#pragma once

#include "CoordinatePoint.h"
#include "MapExtent.h"
#include "shell/DualViewSync.h"
#include "view/ViewKind.h"
#include "view/ViewWindow.h"

#include <QObject>
#include <QTimer>

#include <functional>
#include <optional>

class QDockWidget;
class QMainWindow;
class QSplitter;
class QStackedWidget;
class QTabBar;

namespace Terrolan {

class Messages;

/// What the shell asks of a view. Each may be empty.
struct ViewHooks {
    std::function<std::optional<JqDomain::MapExtent>()> visibleExtent;
    /// Whether a map view shows nothing that has a place. Its extent then says nothing.
    std::function<bool()> isEmpty;
    /// The dual view's other side shows this extent over so many pixels of width.
    std::function<void(const JqDomain::MapExtent& extent, int pixels)> followExtent;
    /// Every 250 ms while the view is alone or under the mouse: time to update the readout.
    std::function<void()> refreshReadout;
    /// Marks a picked point (east, north, height); nothing hides the mark.
    std::function<void(const std::optional<JqDomain::CoordinatePoint>&)> showPickMarker;
};

/// The window's centre and its layer dock. It shows one of the three views, or the planar and the
/// projected view side by side and in step, or one of these two above the profile panel.
class ViewArea : public QObject {
    Q_OBJECT

public:
    ViewArea(QMainWindow& window, Messages& messages);

    /// Once for each view. Takes the window over.
    void setView(ViewKind view, ViewWindow* window, ViewHooks hooks = {});
    ViewWindow* window(ViewKind view) const { return m_views[view].window; }
    ViewHooks& hooks(ViewKind view) { return m_views[view].hooks; }
    const ViewHooks& hooks(ViewKind view) const { return m_views[view].hooks; }

    /// A view by its class, as `view<OsgPlanarWidget>()`.
    template <class Window>
    Window& view() const
    {
        for (const ViewKind kind : AllViews)
            if (auto* found = dynamic_cast<Window*>(window(kind)))
                return *found;
        throw std::logic_error("The workbench has no such view.");
    }

    /// For the views' callbacks: the cursor is over this point; the camera has followed the mouse.
    void reportCursor(ViewKind view, double east, double north, std::optional<double> height);
    void reportCameraFollowed(ViewKind view);
    /// For commands.
    void reportCameraMoved(ViewKind view);

    /// The chosen tab, also while the tabs are hidden.
    ViewKind currentView() const;
    void setCurrentView(ViewKind view);
    /// Chooses the view's tab unless the dual view is on.
    void bringToFront(ViewKind view);
    bool isShown(ViewKind view) const;
    void applyViewLayout();
    void updateStatusReadout();

    bool isDualView() const { return m_dualView; }
    void enterDualView();
    void exitDualView();
    /// Lets the side that is at rest follow the other one; a timer does so every 250 ms.
    void syncDualViews();
    void noteInteraction(ViewKind view);
    /// The side of the dual view that the user has worked in last.
    ViewKind lastUsedView() const { return m_sync.lastUsedView(); }
    /// How many times wider a view of this width would be alone; 1 outside the dual view.
    double dualViewDensityScale(int width) const;
    QSplitter& dualViewSplitter() const { return *m_viewSplitter; }

    /// Takes the panel over and keeps it hidden outside the profile mode.
    void setProfilePanel(QWidget* panel);
    /// Puts the planar or the projected view above the panel. The dual view rests meanwhile.
    void enterProfileMode(ViewKind view);
    void leaveProfileMode();
    bool isProfileMode() const { return m_profileView.has_value(); }
    std::optional<ViewKind> profileView() const { return m_profileView; }

    QDockWidget& layerDock() const { return *m_layerDock; }
    /// Takes over the widget that lists a view's layers; it is shown whenever the view is.
    void setLayerList(ViewKind view, QWidget* list);

    void stopTimers();
    void hideContainer(ViewKind view);

signals:
    /// What the view shows of the ground has changed: by the user, by following the other side
    /// of the dual view, or because the view has come to the front.
    void cameraChanged(Terrolan::ViewKind view);
    /// The planar or the projected view has a new size. Comes from the event loop.
    void sizeChanged();
    /// Another tab has been chosen, or the dual view or the profile mode has begun or ended.
    void layoutChanged();
    /// This view has been chosen and is shown alone.
    void currentViewChanged(Terrolan::ViewKind view);
    /// The profile mode is about to give way to the dual view.
    void profileExitRequested();
    void viewAdded(Terrolan::ViewKind view);

private:
    struct Slot {
        ViewWindow* window = nullptr;
        ViewHooks hooks;
        QWidget* container = nullptr;
        QWidget* layerSection = nullptr;
    };

    void buildCentre();
    void buildLayerDock();
    void onViewTabChanged();
    void onModeChanged();
    void initializeShownViews();

    QMainWindow& m_window;
    Messages& m_messages;
    PerView<Slot> m_views;
    QTabBar* m_tabs = nullptr;
    QSplitter* m_viewSplitter = nullptr;
    QStackedWidget* m_stack = nullptr;
    QSplitter* m_profileSplitter = nullptr;
    QWidget* m_profilePanel = nullptr;
    QSplitter* m_layerSplitter = nullptr;
    QDockWidget* m_layerDock = nullptr;

    bool m_dualView = false;
    bool m_syncInProgress = false;
    DualViewSync m_sync;
    std::optional<ViewKind> m_profileView;
    QTimer m_statusTimer;
    QTimer m_syncTimer;
    QTimer m_sizeTimer;
};

} // namespace Terrolan
