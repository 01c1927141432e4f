#include "hub/KeptT47File.h"

#include <QFileInfo>

namespace Jq {
namespace {

bool IsBelow(const QString& folder, const QString& path)
{
    return path.startsWith(folder + '/');
}

} // namespace

void KeptT47File::noteUsed(const QString& path, const QString& input)
{
    m_isKept = !path.isEmpty();
    if (path != std::exchange(m_path, path))
        m_dataFolder = QFileInfo(input).path();
    while (!IsBelow(m_dataFolder, input) && m_dataFolder != QFileInfo(m_dataFolder).path())
        m_dataFolder = QFileInfo(m_dataFolder).path();
}

bool KeptT47File::isDoubtful(const QString& path, const QString& input) const
{
    return m_isKept && path == m_path && !IsBelow(QFileInfo(path).path(), input) &&
           !IsBelow(m_dataFolder, input);
}

} // namespace Jq
