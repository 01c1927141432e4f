#pragma once

#include "editors/PropertyEditor.h"

namespace DuVazuVa {

/// A vector of the network, and whether it takes part in the adjustment.
class BaselineEditor : public PropertyEditor {
public:
    BaselineEditor(GnssContext& context, PropertyTree& tree,
                   const JqDomain::Gnss::Baseline& baseline,
                   const JqDomain::Gnss::BaselineGeometryRow& geometry);

private:
    void addConstraintDifference();
    void applyUse(bool enabled);

    std::string m_id;
};

/// The rows dX, dY and dZ.
void AddVectorRows(PropertyTree& tree, PropertyTree::Row* group,
                   const JqDomain::Gnss::Triple& delta);

} // namespace DuVazuVa
