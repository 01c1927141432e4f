#include "files/Sha256Digest.h"

#include "Errors.h"

#include <QByteArray>

#include <openssl/evp.h>

namespace JqIO {
namespace {

void Check(bool done)
{
    Require(done, "无法计算文件指纹");
}

} // namespace

Sha256Digest::Sha256Digest() : m_context(EVP_MD_CTX_new(), EVP_MD_CTX_free)
{
    Check(m_context && EVP_DigestInit_ex(m_context.get(), EVP_sha256(), nullptr));
}

Sha256Digest::Sha256Digest(const Sha256Digest& other) : m_context(EVP_MD_CTX_new(), EVP_MD_CTX_free)
{
    Check(m_context && EVP_MD_CTX_copy_ex(m_context.get(), other.m_context.get()));
}

void Sha256Digest::Add(QByteArrayView bytes)
{
    Check(EVP_DigestUpdate(m_context.get(), bytes.data(), std::size_t(bytes.size())));
}

std::string Sha256Digest::HexDigest()
{
    unsigned char digest[32];
    Check(EVP_DigestFinal_ex(m_context.get(), digest, nullptr));
    return QByteArrayView(digest, sizeof digest).toByteArray().toHex().toStdString();
}

} // namespace JqIO
