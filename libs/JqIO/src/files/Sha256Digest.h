#pragma once

#include <QByteArrayView>

#include <memory>
#include <string>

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

    /// In lower case. Nothing may be added afterwards.
    std::string HexDigest();

private:
    std::unique_ptr<evp_md_ctx_st, void (*)(evp_md_ctx_st*)> m_context;
};

} // namespace JqIO
