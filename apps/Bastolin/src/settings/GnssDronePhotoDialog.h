#pragma once

#include "gnss/DroneFlightRecords.h"

#include <QDialog>

#include <memory>

namespace DuVazuVa {

/// "照片POS计算": the progress and the log of one run. It can't be closed before `showOutcome`.
class GnssDronePhotoDialog : public QDialog {
    Q_OBJECT
public:
    using Progress = JqDomain::Gnss::DronePhotoProgress;

    GnssDronePhotoDialog(int flightCount, QWidget* parent);
    ~GnssDronePhotoDialog() override;

    void showProgress(const Progress& progress);
    void showStatus(const QString& text);
    /// `level` is a `Progress::Level`.
    void appendLog(const QString& text, int level = Progress::Information);
    void showOutcome(const QString& text, int level);
    /// The counts of flights and photos so far.
    QString summary() const;

    void reject() override;

signals:
    void cancelClicked();

private:
    void saveLog();

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace DuVazuVa
