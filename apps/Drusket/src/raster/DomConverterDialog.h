#pragma once

#include <QDialog>

#include <functional>
#include <memory>

namespace JqDomain {
struct DomCoordinateTransformRequest;
}

namespace Drusket {

class DomConversionTask;
struct OutputPlan;

/// Applies one T47 file to a list of orthophotos or elevation rasters, four files at a time. A file
/// that fails does not stop the others. Closing or destroying it stops the batch and waits.
class DomConverterDialog : public QDialog {
public:
    explicit DomConverterDialog(QWidget* parent = nullptr);
    ~DomConverterDialog() override;

    /// Told when a batch starts and ends, but not by the destructor.
    void setBusyChanged(std::function<void(bool busy)> busyChanged);

    void reject() override;

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void connectFields();
    void restoreSettings();

    void startTransform();
    bool confirm(const OutputPlan& plan);
    void logStart(const JqDomain::DomCoordinateTransformRequest& request, int fileCount,
                  int heightFileCount);
    void startTask(const JqDomain::DomCoordinateTransformRequest& request);
    void onTaskProgress(int percentage, const QString& message, int completed, int total);
    void onTaskFinished(DomConversionTask* task, bool success, bool canceled,
                        const QString& summary);
    void stopBatch();
    void stopAllTasks(const QString& reason);

    void setRunning(bool running);
    void updateStartButton();
    void updateFormatCombo();

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Drusket
