#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QString>

#include <memory>
#include <string>

class QFile;
struct evp_md_ctx_st;

namespace JqIO {

/// SHA-256 of what is added piece by piece. Unlike Qt's it uses the processor's instructions for
/// it, and a copy goes on from where the original stands.
class Sha256Digest {
public:
    Sha256Digest();
    Sha256Digest(const Sha256Digest& other);
    Sha256Digest& operator=(const Sha256Digest&) = delete;

    void Add(QByteArrayView bytes);
    /// What is left of an open file; false when it can't be read to its end.
    [[nodiscard]] bool AddRest(QFile& file);

    /// In lower case. Nothing may be added afterwards.
    std::string HexDigest();

private:
    std::unique_ptr<evp_md_ctx_st, void (*)(evp_md_ctx_st*)> m_context;
};

/// The 32 bytes of the digest.
QByteArray Sha256(QByteArrayView bytes);

/// The first hexadecimal digits of the SHA-256 of a text's UTF-8 bytes, for file names.
QString ShortDigest(const QString& text, int digits);

} // namespace JqIO
