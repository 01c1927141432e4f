#pragma once

#include <QDialog>

#include <memory>

namespace Jq {

/// Horizontal distance and height difference of one sight. A result vanishes as soon as an input
/// changes, so what is shown always belongs together.
class TriangleHeightSingleDialog final : public QDialog {
    Q_OBJECT
public:
    explicit TriangleHeightSingleDialog(QWidget* parent = nullptr);
    ~TriangleHeightSingleDialog() override;

private:
    void onCalculate();
    void clearResult();
    void showError(const QString& message);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Jq
