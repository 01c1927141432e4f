#pragma once

#include "gnss/AntennaRecords.h"

#include <QDateTime>

#include <memory>

namespace DuVazuVa {

struct AntennaLibrary {
    std::vector<JqDomain::Gnss::AntennaModel> models; // none after an error
    QString error;
};

using SharedAntennaLibrary = std::shared_ptr<const AntennaLibrary>;

/// Reads the library again only when its file's time or size has changed.
class AntennaLibraryCache {
public:
    /// An empty path is the library beside the program.
    explicit AntennaLibraryCache(const QString& path = {});

    SharedAntennaLibrary current();

private:
    QString m_path;
    std::pair<QDateTime, qint64> m_fileStamp;
    SharedAntennaLibrary m_library;
};

} // namespace DuVazuVa
