#pragma once

#include "RibbonWindow.h"

#include <memory>

namespace DuVazuVa {

struct GnssContext;

/// Bastolin's main window. It only makes the shared classes and lets the areas join them.
class GnssAdjustmentWindow : public QxRibbon::RibbonWindow {
    Q_OBJECT
public:
    explicit GnssAdjustmentWindow(QWidget* parent = nullptr);
    ~GnssAdjustmentWindow() override;

    /// Starts opening in the background, after the question about unsaved changes; false when
    /// refused. The properties "gnssOpening", "gnssOpenSucceeded" and "gnssOpenError" tell the
    /// rest.
    bool OpenProjectFile(const QString& path);

    GnssContext& context() const;

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace DuVazuVa
