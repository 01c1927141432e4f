#pragma once

#include <QJsonArray>
#include <QJsonObject>

/// The value with the member at a path like "tasks/0/state" replaced; undefined removes it.
inline QJsonValue Edited(const QJsonValue& value, const QString& path,
                         const QJsonValue& replacement)
{
    if (path.isEmpty())
        return replacement;
    const QString step = path.section('/', 0, 0);
    const QString rest = path.section('/', 1);
    if (value.isArray()) {
        QJsonArray array = value.toArray();
        array.replace(step.toInt(), Edited(array.at(step.toInt()), rest, replacement));
        return array;
    }
    QJsonObject object = value.toObject();
    object.insert(step, Edited(object.value(step), rest, replacement));
    return object;
}
