#pragma once

#include "window/GnssIcons.h"

#include <QMenu>
#include <QPushButton>

namespace DuVazuVa {

template <class Object>
Object* named(const QString& objectName, Object* object)
{
    object->setObjectName(objectName);
    return object;
}

inline QPushButton* iconButton(const QString& objectName, const QString& text, const QString& icon,
                               const QString& toolTip = {})
{
    auto* button = named(objectName, new QPushButton(gnssIcon(icon), text));
    button->setToolTip(toolTip);
    return button;
}

inline QAction* addEntry(QMenu& menu, const QString& objectName, const QString& text,
                         const QString& icon, bool enabled = true)
{
    QAction* entry = named(objectName, menu.addAction(gnssIcon(icon), text));
    entry->setEnabled(enabled);
    return entry;
}

} // namespace DuVazuVa
