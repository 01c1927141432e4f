#include "tables/WorkbookPackage.h"

#include "Errors.h"

#include <QtEndian>

#include <algorithm>
#include <zlib.h>

namespace JqIO {
namespace {

/// A million rows of ten cells take some 700 MB, a twentieth of that when packed.
quint64 LargestUnpackedSize(quint64 archiveSize)
{
    constexpr quint64 megabyte = 1 << 20;
    return std::clamp(200 * archiveSize, 64 * megabyte, 1024 * megabyte);
}

QByteArray Inflated(QByteArrayView packed, quint64 size)
{
    QByteArray result(qsizetype(size), Qt::Uninitialized);
    z_stream stream{};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
    stream.avail_in = uInt(packed.size());
    stream.next_out = reinterpret_cast<Bytef*>(result.data());
    stream.avail_out = uInt(size);
    Require(inflateInit2(&stream, -MAX_WBITS) == Z_OK, DamagedWorkbook);
    const int outcome = inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
    Require(outcome == Z_STREAM_END && stream.avail_out == 0, DamagedWorkbook);
    return result;
}

} // namespace

WorkbookPackage::WorkbookPackage(QByteArray archive)
    : m_archive(std::move(archive)), m_mayUnpack(LargestUnpackedSize(m_archive.size()))
{
    const qsizetype end = m_archive.lastIndexOf("PK\5\6");
    Require(end >= 0, DamagedWorkbook);
    quint64 count = NumberAt<quint16>(end + 10);
    quint64 at = NumberAt<quint32>(end + 16);
    // Writers that don't know the size in advance add a directory with wider numbers.
    if (end >= 20 && Bytes(end - 20, 4) == "PK\6\7") {
        const auto wideEnd = NumberAt<quint64>(end - 12);
        Require(Bytes(wideEnd, 4) == "PK\6\6", DamagedWorkbook);
        count = NumberAt<quint64>(wideEnd + 32);
        at = NumberAt<quint64>(wideEnd + 48);
    }

    for (; count > 0; --count) {
        Require(Bytes(at, 4) == "PK\1\2", DamagedWorkbook);
        const auto flags = NumberAt<quint16>(at + 8);
        const auto method = NumberAt<quint16>(at + 10);
        Entry entry{.isReadable = (flags & 1) == 0 && (method == 0 || method == Z_DEFLATED),
                    .isPacked = method == Z_DEFLATED,
                    .checksum = NumberAt<quint32>(at + 16),
                    .packedSize = NumberAt<quint32>(at + 20),
                    .size = NumberAt<quint32>(at + 24),
                    .headerAt = NumberAt<quint32>(at + 42)};
        const auto nameSize = NumberAt<quint16>(at + 28);
        const auto extrasSize = NumberAt<quint16>(at + 30);
        const auto commentSize = NumberAt<quint16>(at + 32);
        const quint64 extrasAt = at + 46 + nameSize;
        ReadLargeSizes(entry, extrasAt, extrasSize);
        m_entries.insert(QString::fromUtf8(Bytes(at + 46, nameSize)).toLower(), entry);
        at = extrasAt + extrasSize + commentSize;
    }
}

QByteArray WorkbookPackage::Part(const QString& path)
{
    const Entry entry = m_entries.value(path.toLower());
    Require(entry.isReadable && entry.size <= m_mayUnpack, DamagedWorkbook);
    m_mayUnpack -= entry.size;

    Require(Bytes(entry.headerAt, 4) == "PK\3\4", DamagedWorkbook);
    const quint64 start = entry.headerAt + 30 + NumberAt<quint16>(entry.headerAt + 26) +
                          NumberAt<quint16>(entry.headerAt + 28);
    const QByteArrayView stored = Bytes(start, entry.packedSize);
    const QByteArray part = entry.isPacked ? Inflated(stored, entry.size) : stored.toByteArray();
    const auto* bytes = reinterpret_cast<const Bytef*>(part.constData());
    Require(quint64(part.size()) == entry.size &&
                crc32_z(0, bytes, z_size_t(part.size())) == entry.checksum,
            DamagedWorkbook);
    return part;
}

template <class Number>
Number WorkbookPackage::NumberAt(quint64 offset) const
{
    return qFromLittleEndian<Number>(Bytes(offset, sizeof(Number)).data());
}

QByteArrayView WorkbookPackage::Bytes(quint64 offset, quint64 size) const
{
    const quint64 all = m_archive.size();
    Require(offset <= all && size <= all - offset, DamagedWorkbook);
    return QByteArrayView(m_archive).sliced(qsizetype(offset), qsizetype(size));
}

/// Each size that doesn't fit its 32 bits follows among the extras, in this order.
void WorkbookPackage::ReadLargeSizes(Entry& entry, quint64 extrasAt, quint64 extrasSize) const
{
    constexpr quint16 largeSizes = 1;
    constexpr quint64 standsInExtras = 0xFFFFFFFF;
    for (quint64 at = extrasAt; at + 4 <= extrasAt + extrasSize;
         at += 4 + NumberAt<quint16>(at + 2)) {
        if (NumberAt<quint16>(at) != largeSizes)
            continue;
        quint64 next = at + 4;
        for (quint64* value : {&entry.size, &entry.packedSize, &entry.headerAt}) {
            if (*value == standsInExtras) {
                *value = NumberAt<quint64>(next);
                next += 8;
            }
        }
    }
}

} // namespace JqIO
