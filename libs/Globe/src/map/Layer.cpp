#include "map/Layer.h"

namespace Globe {

Status Layer::open()
{
    if (m_open)
        return {};
    const Status status = openImplementation();
    m_open = status.isOk();
    return status;
}

std::optional<Coverage> Layer::coverage() const
{
    const std::lock_guard lock(m_coverageMutex);
    return m_coverage;
}

void Layer::setCoverage(const Coverage& coverage)
{
    const std::lock_guard lock(m_coverageMutex);
    m_coverage = coverage;
}

} // namespace Globe
