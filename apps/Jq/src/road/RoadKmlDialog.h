#pragma once

#include "road/RoadToolDialog.h"

#include <memory>

namespace Jq {

/// A road's centre line and stations as KML, through a T47 set.
class RoadKmlDialog : public RoadToolDialog {
public:
    explicit RoadKmlDialog(QWidget* parent = nullptr);
    ~RoadKmlDialog() override;

private:
    void onRun() override;
    SaveTarget saveTarget() const override;

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Jq
