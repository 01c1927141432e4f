#include "editors/AntennaLibraryCache.h"

#include "Errors.h"
#include "gnss/AntennaAssignment.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace DuVazuVa {

AntennaLibraryCache::AntennaLibraryCache(const QString& path)
    : m_path(path.isEmpty() ? ToQString(JqService::Gnss::AntennaLibraryPathText()) : path)
{
}

SharedAntennaLibrary AntennaLibraryCache::current()
{
    const QFileInfo file(m_path);
    const std::pair stamp(file.lastModified(), file.size());
    if (m_library && stamp == m_fileStamp)
        return m_library;

    auto library = std::make_shared<AntennaLibrary>();
    try {
        library->models = JqService::Gnss::LoadAntennaLibrary(ToUtf8StdString(m_path));
    } catch (...) {
        library->error = ToQString(JqShared::CurrentErrorText());
    }
    m_fileStamp = stamp;
    m_library = std::move(library);
    return m_library;
}

} // namespace DuVazuVa
