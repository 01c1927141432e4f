#pragma once

#include "gnss/observations/FileCursor.h"
#include "jobs/Progress.h"

namespace JqIO::Gnss {

/// The caller's two functions during one read. Either may be empty.
class ImportControl {
public:
    ImportControl(std::function<bool()> canceled, std::function<void(int)> progress)
        : m_canceled(std::move(canceled)), m_progress(std::move(progress))
    {
    }

    void ThrowIfCanceled() const { JqShared::ThrowIfCanceled(m_canceled, "导入已取消"); }

    /// Tells the caller only when the whole percentage has changed.
    void ReportProgress(const FileCursor& file)
    {
        if (m_progress && file.Percent() != m_percent) {
            m_percent = file.Percent();
            m_progress(m_percent);
        }
    }

private:
    std::function<bool()> m_canceled;
    std::function<void(int)> m_progress;
    int m_percent = -1;
};

} // namespace JqIO::Gnss
