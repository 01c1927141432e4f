#pragma once

#include "raster/DomCoordinateTransformRecords.h"

#include <QObject>
#include <QRunnable>

#include <atomic>

namespace Drusket {

/// The transform of one file, for a thread pool. Its parent owns it, never the pool, and may delete
/// it on `finished`.
class DomConversionTask : public QObject, public QRunnable {
    Q_OBJECT
public:
    DomConversionTask(const JqDomain::DomCoordinateTransformRequest& request, QObject* parent);

    void run() override;
    /// At any time. A task that still waits in the pool ends as cancelled when its turn comes.
    void requestStop();

signals:
    void progressChanged(int percentage, const QString& message, int completedCount,
                         int totalCount);
    void logMessage(const QString& message);
    void finished(bool success, bool canceled, const QString& summary,
                  const QString& outputFilePath);

private:
    const JqDomain::DomCoordinateTransformRequest m_request;
    std::atomic_bool m_stopRequested = false;
};

} // namespace Drusket
