#pragma once

#include "coordinates/T47Records.h"

#include <QStringList>

#include <optional>

class QWidget;

namespace Drusket {

/// Those of a batch whose cells are converted as heights. A colour image never is one, and where a
/// file looks like the opposite of the box the user is asked. So it is where the heights have been
/// fitted before. Nothing when the user cancels.
std::optional<QStringList> ChooseHeightFiles(QWidget* owner, const QStringList& files,
                                             bool boxIsTicked,
                                             const JqDomain::T47ParameterSet& parameters);

} // namespace Drusket
