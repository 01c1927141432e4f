#include "gnss/observations/HeaderText.h"

#include "files/TextFile.h"

namespace JqIO::Gnss {

std::string Latin1ToUtf8(std::string_view bytes)
{
    return QString::fromLatin1(bytes.data(), qsizetype(bytes.size())).toStdString();
}

std::string DecodeStationName(std::string_view bytes)
{
    return DecodeText(QByteArrayView(bytes.data(), qsizetype(bytes.size())))
        .trimmed()
        .toStdString();
}

} // namespace JqIO::Gnss
