#include "ribbon/RibbonBuilder.h"

#include <QFile>
#include <QToolButton>

namespace RoVuzizUi {

RibbonBuilder::RibbonBuilder(QxRibbon::RibbonWindow* window, QString iconPattern)
    : m_window(window), m_iconPattern(std::move(iconPattern))
{
}

QList<QAction*> RibbonBuilder::add(const QString& pageTitle, const QString& groupTitle,
                                   const std::vector<RibbonCommand>& commands)
{
    auto* target = group(pageTitle, groupTitle);
    QList<QAction*> actions;
    for (const auto& command : commands) {
        QAction* action = makeAction(command);
        QToolButton* button = target->addCommand(action, command.size, command.menu);
        if (command.menu && !command.run)
            QObject::connect(action, &QAction::triggered, button, &QToolButton::showMenu);
        if (command.keep)
            *command.keep = action;
        actions << action;
    }
    return actions;
}

QxRibbon::RibbonPage* RibbonBuilder::page(const QString& title)
{
    for (auto* existing : m_window->ribbonBar()->pages())
        if (existing->title() == title)
            return existing;
    return m_window->ribbonBar()->addPage(title);
}

QxRibbon::RibbonGroup* RibbonBuilder::group(const QString& pageTitle, const QString& groupTitle)
{
    auto* owner = page(pageTitle);
    for (auto* existing : owner->groups())
        if (existing->title() == groupTitle)
            return existing;
    return owner->addGroup(groupTitle);
}

QIcon RibbonBuilder::icon(const QString& name) const
{
    if (!m_iconPattern.isEmpty() && QFile::exists(m_iconPattern.arg(name)))
        return QIcon(m_iconPattern.arg(name));
    return SharedRibbonIcon(name);
}

QAction* RibbonBuilder::makeAction(const RibbonCommand& command) const
{
    auto* action = new QAction(command.text, m_window);
    action->setObjectName(command.name);
    action->setIconText(command.text); // else Qt drops the dots of "更多..."
    if (const auto* iconName = std::get_if<QString>(&command.icon))
        action->setIcon(icon(iconName->isEmpty() ? command.name : *iconName));
    else
        action->setIcon(std::get<QIcon>(command.icon));
    action->setToolTip(command.toolTip);
    action->setStatusTip(command.toolTip);
    action->setCheckable(command.checkable);
    if (!command.shortcut.isEmpty()) {
        action->setShortcut(command.shortcut);
        m_window->addAction(action); // so that the keys work while another page is in front
    }
    if (command.run)
        QObject::connect(action, &QAction::triggered, m_window, command.run);
    return action;
}

QIcon SharedRibbonIcon(const QString& name)
{
    const QString path = QString(":/RoVuzizUi/Resources/resources/ribbon/%1.svg").arg(name);
    return QFile::exists(path) ? QIcon(path) : QIcon();
}

} // namespace RoVuzizUi
