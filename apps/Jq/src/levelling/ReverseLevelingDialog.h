#pragma once

#include "hub/FileToolDialog.h"

#include <memory>

namespace Jq {

/// Simulates the DL502 file of a round trip over segments that are typed in or taken from a book.
/// The file, the books made from it and the closing box all say that nothing was measured.
class ReverseLevelingDialog final : public FileToolDialog {
    Q_OBJECT
public:
    explicit ReverseLevelingDialog(QWidget* parent = nullptr);
    ~ReverseLevelingDialog() override;

    /// Also by Esc and "关闭"; asks before typed segments are lost.
    void reject() override;

private:
    void onImportFromHvsExcel();
    void onGenerate();

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Jq
