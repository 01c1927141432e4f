#pragma once

#include <QString>

#include <optional>

namespace Vantrel {

/// "pending.json": what check mode hands to the runner. A plain file in the user's data folder, so
/// the runner believes none of it unchecked.
struct PendingUpdate {
    QString installRoot;
    QString stagingRoot;
    QString manifestPath;
    QString signaturePath;
    QString launch; // relative to the install root
    bool allowUnsigned = false;
};

/// Throws UpdateError.
void WritePendingUpdate(const QString& pendingPath, const PendingUpdate& pending);

/// Nothing when the bytes are no JSON object.
std::optional<PendingUpdate> ParsePendingUpdate(const QByteArray& bytes);

/// Whether the staging root is the record's own folder, lies below UpdatesFolder() and holds the
/// files named. It is deleted with all its content after the install.
bool StaysInStagingFolder(const PendingUpdate& pending, const QString& pendingPath);

} // namespace Vantrel
