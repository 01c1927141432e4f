#include "shell/CommandTable.h"

#include "shell/RibbonPages.h"

#include <QAction>
#include <QComboBox>

namespace Terrolan {

CommandTable::CommandTable(QxRibbon::RibbonWindow& window, Messages& messages)
{
    RibbonPages(*this, window, messages).build();
}

void CommandTable::bind(Command command, std::function<void()> handler)
{
    m_handlers[command] = std::move(handler);
    setEnabled(command, true);
}

void CommandTable::setEnabled(Command command, bool enabled)
{
    for (const auto& [key, action] : m_actions)
        if (key == command)
            action->setEnabled(enabled && m_handlers.contains(command));
}

void CommandTable::run(Command command)
{
    const auto handler = m_handlers.find(command);
    if (handler != m_handlers.end() && !m_stopped)
        handler->second();
}

void CommandTable::bindOnlineLayers(std::function<void(const QString& key, bool on)> handler)
{
    for (const auto& item : m_onlineLayerActions) {
        item.second->setEnabled(true);
        const auto switchLayer = [this, handler, key = item.first](bool on) {
            if (!m_stopped)
                handler(key, on);
        };
        connect(item.second, &QAction::triggered, this, switchLayer, Qt::QueuedConnection);
    }
}

QStringList CommandTable::onlineLayerKeys() const
{
    QStringList keys;
    for (const auto& item : m_onlineLayerActions)
        keys << item.first;
    return keys;
}

void CommandTable::setOnlineLayerState(const QString& key, bool enabled, bool checked)
{
    const auto item = m_onlineLayerActions.find(key);
    if (item == m_onlineLayerActions.end())
        return;
    item->second->setEnabled(enabled);
    item->second->setChecked(checked);
}

void CommandTable::bindColorMode(std::function<void(int mode)> handler)
{
    m_colorMode->setEnabled(true);
    connect(m_colorMode, &QComboBox::currentIndexChanged, this,
            [this, handler = std::move(handler)] {
                if (!m_stopped)
                    handler(m_colorMode->currentData().toInt());
            });
}

} // namespace Terrolan
