#pragma once

#include <QStringList>

#include <optional>

class QWidget;

namespace Drusket {

/// Those of a batch whose cells are converted as heights. The box may be yesterday's, so a colour
/// image never is one, and where a file looks like the opposite of the box the user is asked.
/// Nothing when the user cancels.
std::optional<QStringList> ChooseHeightFiles(QWidget* owner, const QStringList& files,
                                             bool boxIsTicked);

} // namespace Drusket
