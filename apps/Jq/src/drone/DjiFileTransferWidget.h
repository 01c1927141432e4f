#pragma once

#include "drone/BatchFileTransferRecords.h"

#include <QWidget>

#include <memory>

namespace Jq {

/// The page that gathers drone files of one type in one folder. The files travel in the
/// background; closing the page meanwhile asks whether to stop.
class DjiFileTransferWidget : public QWidget {
    Q_OBJECT
public:
    explicit DjiFileTransferWidget(QWidget* parent = nullptr);
    ~DjiFileTransferWidget() override;

signals:
    void logInfo(const QString& message);
    void logError(const QString& message);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    QWidget* makeSettings();
    QWidget* makeResults();
    QString currentFileTypeValue() const;
    void applyDefaultModeForFileType();
    void updateExecuteState();
    void followSource(const QString& folder);
    void showStatus(const QString& text, const char* color = nullptr);
    void executeTransfer();
    void showResult(JqDomain::BatchFileTransferResult result, JqDomain::BatchFileTransferMode mode);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Jq
