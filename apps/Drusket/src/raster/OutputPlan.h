#pragma once

#include <QStringList>

namespace Drusket {

/// What a batch would write, and what stands in its way.
struct OutputPlan {
    QStringList outputs;    ///< one for each input
    QString replacedInput;  ///< the first input that an output would replace
    QStringList duplicates; ///< files that two inputs would write, sidecars included
    QStringList existing;
};

/// `format` is "tif", "png", "jpg", or "same" for the suffix of each input.
OutputPlan PlanOutputs(const QStringList& inputs, const QString& folder, const QString& format);

} // namespace Drusket
