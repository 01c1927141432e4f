#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

namespace JqIO {

/// What the user reads of a workbook that can't be trusted.
inline constexpr char DamagedWorkbook[] = "工作簿已损坏";

/// The ZIP archive that an .xlsx file is. Its bytes come from anywhere, so each part is checked
/// against its checksum, and no archive unpacks to more than a real workbook would.
class WorkbookPackage {
public:
    /// Throws when the bytes are no whole archive.
    explicit WorkbookPackage(QByteArray archive);

    bool Has(const QString& path) const { return m_entries.contains(path.toLower()); }
    /// The part, unpacked. Throws when it is missing or damaged, or the archive unpacks to too
    /// much.
    QByteArray Part(const QString& path);

private:
    struct Entry {
        bool isReadable = false;
        bool isPacked = false;
        quint32 checksum = 0;
        quint64 packedSize = 0;
        quint64 size = 0;
        quint64 headerAt = 0;
    };

    template <class Number>
    Number NumberAt(quint64 offset) const;
    QByteArrayView Bytes(quint64 offset, quint64 size) const;
    void ReadLargeSizes(Entry& entry, quint64 extrasAt, quint64 extrasSize) const;

    QByteArray m_archive;
    QHash<QString, Entry> m_entries; // by lower-case path, since case doesn't count in it
    quint64 m_mayUnpack = 0;
};

} // namespace JqIO
