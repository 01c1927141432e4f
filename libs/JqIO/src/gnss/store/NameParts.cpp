#include "gnss/store/NameParts.h"

#include "Errors.h"

#include <QUuid>

#include <openssl/sha.h>

namespace JqIO::Gnss {

QString NewUuid()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

QByteArray Sha256(const QByteArray& bytes)
{
    // Every block of every cache passes through here; Qt's own is six times slower.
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

} // namespace JqIO::Gnss
