#pragma once

#include "window/GnssIcons.h"

#include <QMenu>
#include <QPushButton>

namespace DuVazuVa {

template <class Object>
Object* Named(const QString& objectName, Object* object)
{
    object->setObjectName(objectName);
    return object;
}

inline QPushButton* IconButton(const QString& objectName, const QString& text, const QString& icon,
                               const QString& toolTip = {})
{
    auto* button = Named(objectName, new QPushButton(GnssIcon(icon), text));
    button->setToolTip(toolTip);
    return button;
}

inline QAction* AddEntry(QMenu& menu, const QString& objectName, const QString& text,
                         const QString& icon, bool enabled = true)
{
    QAction* entry = Named(objectName, menu.addAction(GnssIcon(icon), text));
    entry->setEnabled(enabled);
    return entry;
}

} // namespace DuVazuVa
