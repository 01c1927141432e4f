#pragma once

#include <QString>

#include <stdexcept>

namespace Vantrel {

/// Stops a step of the update with the sentence that the user will read. Every function of the
/// updater reports failure this way; the modes turn it into a box and an exit code.
class UpdateError : public std::runtime_error {
public:
    explicit UpdateError(const QString& message) : std::runtime_error(message.toStdString()) {}
    QString message() const { return QString::fromUtf8(what()); }
};

} // namespace Vantrel
