#pragma once

#include "levelling/TriangleHeightRecords.h"

#include <QComboBox>

namespace Jq {

/// Chooses the refraction coefficient K, or no correction at all. Disabled, it corrects nothing.
class RefractionBox : public QComboBox {
    Q_OBJECT
public:
    /// 0.14 or 0.20.
    explicit RefractionBox(double coefficient, QWidget* parent = nullptr);

    /// Without a projection correction.
    JqDomain::TriangleHeightCorrection correction() const;
};

} // namespace Jq
