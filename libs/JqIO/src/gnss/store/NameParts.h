#pragma once

#include <QByteArray>
#include <QString>

// What the names of a project's files are made of.
namespace JqIO::Gnss {

/// Without braces.
QString NewUuid();

QByteArray Sha256(const QByteArray& bytes);

/// The first hexadecimal digits of the SHA-256 of a text's UTF-8 bytes.
QString ShortDigest(const QString& text, int digits);

} // namespace JqIO::Gnss
