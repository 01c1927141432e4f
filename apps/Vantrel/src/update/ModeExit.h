#pragma once

#include "update/UpdateError.h"
#include "update/UpdaterUi.h"

namespace Vantrel {

/// How a mode ends: the exit code, and a last box unless the message is empty. Thrown to end early.
struct ModeExit {
    int code = 0;
    QString message;
    MessageKind kind = MessageKind::Critical;
};

/// Runs one step of a mode; its failure ends the mode with `code`.
template <typename Step>
auto OrExit(int code, Step step, MessageKind kind = MessageKind::Critical)
{
    try {
        return step();
    } catch (const UpdateError& error) {
        throw ModeExit{code, error.message(), kind};
    }
}

inline ModeExit AlreadyCurrent(int code, const QString& version)
{
    return {code, QString("当前已是最新版本：%1").arg(version), MessageKind::Information};
}

} // namespace Vantrel
