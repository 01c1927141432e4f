#pragma once

#include "drone/DjiPhotoCoordinateRecords.h"

#include <QWidget>

#include <memory>

namespace JqShared {
struct JobControl;
}

namespace Jq {

/// The page that computes photo positions in the background, lists them and exports them as CSV.
/// Only a complete run can be exported, and only until an input changes. Destroying the page stops
/// its run and waits for it.
class DjiPhotoResultWidget : public QWidget {
    Q_OBJECT
public:
    explicit DjiPhotoResultWidget(QWidget* parent = nullptr);
    ~DjiPhotoResultWidget() override;

signals:
    void logInfo(const QString& message);
    void logWarning(const QString& message);
    void logError(const QString& message);

private:
    void onInputsChanged();
    void onStartCalc();
    void startCalc(const JqDomain::DjiPhotoCoordinateRequest& request);
    void onStop();
    void onCalcFinished(const JqDomain::DjiPhotoCoordinateResult& result);
    void onExportCsv();

    JqDomain::DjiPhotoRunListener listenerFor(const JqShared::JobControl& control);
    void log(const std::string& text, bool isError);
    void onProgressUpdate(int current, int total);
    void appendResultRows(const std::vector<JqDomain::DjiPhotoResultRow>& rows);
    void fitColumns();
    void setRunning(bool running);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Jq
