#pragma once

#include "editors/PropertyTree.h"
#include "gnss/Project.h"

#include <optional>

class QComboBox;

// What the editors of one and of several observation files share.
namespace DuVazuVa {

/// Then its mode can't be changed.
bool HasRecordPoints(const JqDomain::Gnss::ObservationFile& file);
/// As taped; for a RINEX file without one, the height of its header.
std::optional<double> StoredMeasuredHeight(const JqDomain::Gnss::ObservationFile& file);

/// Nothing is chosen in these at first.
QComboBox* AddChoice(PropertyTree& tree, PropertyTree::Row* group, const QString& label,
                     const QString& objectName, const QString& placeholder,
                     const QStringList& entries = {});
QComboBox* AddModeChoice(PropertyTree& tree, PropertyTree::Row* group);
/// Its indexes are `AntennaHeightMethod`s.
QComboBox* AddMethodChoice(PropertyTree& tree, PropertyTree::Row* group,
                           const QString& placeholder);
QLineEdit* AddMeasuredHeightEdit(PropertyTree& tree, PropertyTree::Row* group,
                                 std::optional<double> height);

} // namespace DuVazuVa
