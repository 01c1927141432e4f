#pragma once

#include <QString>
#include <QUuid>

namespace JqShared {

/// A name that nothing else has: 36 characters, without braces.
inline QString NewUuid()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

} // namespace JqShared
