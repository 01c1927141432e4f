#pragma once

#include "pointcloud/PointCloudPackageRecords.h"

#include <QDialog>

#include <memory>

namespace Terrolan {

/// Packs LAS and LAZ files into one .jlas package on another thread. While that runs, every way
/// of closing the dialog cancels instead. The package is loaded into no view.
class PointCloudToJqcDialog : public QDialog {
    Q_OBJECT

public:
    explicit PointCloudToJqcDialog(QWidget* parent = nullptr);
    ~PointCloudToJqcDialog() override;

    void reject() override;

private:
    void buildUi();
    void chooseSourceFiles();
    void setSources(const QStringList& paths);
    void chooseOutputFile();
    QString defaultOutputPath() const;
    bool confirmInputs(const QString& output);
    void startConversion();
    void requestCancel();
    void handleProgress(const JqDomain::PointCloudPackageProgress& progress);
    void finishConversion(const JqDomain::PointCloudPackageBuildResult& result);
    void showSuccess(const JqDomain::PointCloudPackageBuildResult& result);
    void updateControls();
    void appendLog(const QString& text);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Terrolan
