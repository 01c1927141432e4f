#pragma once

#include <QString>

namespace Vantrel {

/// Returns only when `signature`, detached signed data in DER, covers exactly `manifest` and its
/// first signer is the certificate whose SHA-256 is `pinnedHash` (either case, spaces and colons
/// allowed). Trust rests on the pin alone: no chain, validity period or revocation is looked at.
void VerifyManifestSignature(const QByteArray& manifest, const QByteArray& signature,
                             const QString& pinnedHash);

} // namespace Vantrel
