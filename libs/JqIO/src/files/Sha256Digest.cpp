#include "files/Sha256Digest.h"

#include "Errors.h"

#include <QByteArray>
#include <QFile>

#include <openssl/evp.h>
#include <openssl/sha.h>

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

bool Sha256Digest::AddRest(QFile& file)
{
    for (QByteArray piece; !(piece = file.read(1 << 20)).isEmpty();)
        Add(piece);
    return file.error() == QFile::NoError;
}

std::string Sha256Digest::HexDigest()
{
    unsigned char digest[32];
    Check(EVP_DigestFinal_ex(m_context.get(), digest, nullptr));
    return QByteArrayView(digest, sizeof digest).toByteArray().toHex().toStdString();
}

QByteArray Sha256(QByteArrayView bytes)
{
    QByteArray digest(SHA256_DIGEST_LENGTH, Qt::Uninitialized);
    Require(SHA256(reinterpret_cast<const uchar*>(bytes.constData()), std::size_t(bytes.size()),
                   reinterpret_cast<uchar*>(digest.data())),
            "无法计算校验值");
    return digest;
}

QString ShortDigest(const QString& text, int digits)
{
    return QString::fromLatin1(Sha256(text.toUtf8()).toHex().left(digits));
}

} // namespace JqIO
