#pragma once

#include "RibbonBar.h"
#include "RibbonGroup.h"
#include "RibbonPage.h"
#include "RibbonWindow.h"

#include <QAction>
#include <QIcon>

#include <functional>
#include <variant>
#include <vector>

namespace RoVuzizUi {

/// One row of a ribbon table. Most rows need the first four fields only.
struct RibbonCommand {
    /// The action's object name, in lower snake case.
    QString name = {};
    QString text = {};
    /// The name of an icon file, or a ready icon; `{}` takes the file named like the action.
    std::variant<QString, QIcon> icon = {};
    /// Runs when the action is triggered; a checkable action has its new state by then.
    std::function<void()> run = {};
    /// Also shown in the status bar.
    QString toolTip = {};
    QxRibbon::RibbonGroup::Size size = QxRibbon::RibbonGroup::Large;
    QKeySequence shortcut = {};
    bool checkable = false;
    /// Opened by an arrow on the button; without `run`, by the whole button.
    QMenu* menu = nullptr;
    /// Receives the action, for code that enables or checks it later.
    QAction** keep = nullptr;
};

/// Fills a window's ribbon from tables. Pages and groups appear in the order in which they are
/// first named. The actions belong to the window; the builder may go once the ribbon stands.
///
///     RibbonBuilder ribbon(this, ":/Jq/Resources/resources/ribbon/%1.svg");
///     ribbon.add("帮助", "帮助", {
///         {"update", "检查更新", {}, [this] { CheckForUpdates(this); }},
///         {.name = "about_jq", .text = "关于Jq", .run = ShowAbout, .toolTip = "版本信息"},
///     });
class RibbonBuilder {
public:
    /// `iconPattern` turns an icon's name into its resource path. A name that isn't there is
    /// looked for among the icons that the programs share.
    explicit RibbonBuilder(QxRibbon::RibbonWindow* window, QString iconPattern = {});

    /// Gives the new actions, in the table's order.
    QList<QAction*> add(const QString& pageTitle, const QString& groupTitle,
                        const std::vector<RibbonCommand>& commands);

    /// Made when first asked for; use the group to add a widget.
    QxRibbon::RibbonPage* page(const QString& title);
    QxRibbon::RibbonGroup* group(const QString& pageTitle, const QString& groupTitle);

    /// Null for an unknown name.
    QIcon icon(const QString& name) const;

private:
    QAction* makeAction(const RibbonCommand& command) const;

    QxRibbon::RibbonWindow* m_window;
    QString m_iconPattern;
};

/// An icon of libs/RoVuzizUi/resources/ribbon; null for an unknown name.
QIcon SharedRibbonIcon(const QString& name);

} // namespace RoVuzizUi
