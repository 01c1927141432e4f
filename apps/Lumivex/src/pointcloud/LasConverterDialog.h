#pragma once

#include "pointcloud/LasConversionRecords.h"

#include <QDialog>

#include <memory>

namespace Lumivex {

/// Lumivex's window: converts a list of point clouds, one after the other. The log is its only
/// report.
class LasConverterDialog : public QDialog {
    Q_OBJECT
public:
    explicit LasConverterDialog(QWidget* parent = nullptr);
    ~LasConverterDialog() override;

    /// Closing and Escape both end here; a running conversion is stopped first, if
    /// the user agrees.
    void reject() override;

private:
    void buildUi();
    void connectSignals();
    void updateActionStates();
    void startConversion();
    void convertNextFile();
    void stopConversion();
    void onTaskProgress(const QString& phase, quint64 completed, quint64 total);
    void onTaskFinished(const JqDomain::LasConversionResult& result);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Lumivex
