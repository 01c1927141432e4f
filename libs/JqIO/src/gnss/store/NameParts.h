#pragma once

#include <QCryptographicHash>
#include <QString>
#include <QUuid>

// What the names of a project's files are made of.
namespace JqIO::Gnss {

inline QString NewUuid()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

inline QByteArray Sha256(const QByteArray& bytes)
{
    return QCryptographicHash::hash(bytes, QCryptographicHash::Sha256);
}

/// The first hexadecimal digits of the SHA-256 of a text's UTF-8 bytes.
inline QString ShortDigest(const QString& text, int digits)
{
    return QString::fromLatin1(Sha256(text.toUtf8()).toHex().left(digits));
}

} // namespace JqIO::Gnss
