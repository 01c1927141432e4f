#pragma once

#include "hub/FileToolDialog.h"

#include <memory>

namespace Jq {

/// Turns a total station's file into the triangle-height book.
class F3ToExcelDialog final : public FileToolDialog {
    Q_OBJECT
public:
    enum Input { Gt3 = 0, Hvs = 1 };

    explicit F3ToExcelDialog(Input input, QWidget* parent = nullptr);
    ~F3ToExcelDialog() override;

private:
    void onGenerate();

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Jq
