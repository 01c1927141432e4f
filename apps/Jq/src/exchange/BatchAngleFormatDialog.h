#pragma once

#include <QDialog>

#include <memory>

namespace Jq {

/// Converts the latitudes and longitudes of a point table into one notation.
class BatchAngleFormatDialog : public QDialog {
    Q_OBJECT
public:
    explicit BatchAngleFormatDialog(QWidget* parent = nullptr);
    ~BatchAngleFormatDialog() override;

private:
    void importData();
    void exportResult();
    void refreshTable();

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Jq
