#pragma once

#include "editors/PropertyEditor.h"

class QCheckBox;

namespace DuVazuVa {

/// A vector of the network, and whether it takes part in the adjustment.
class BaselineEditor : public PropertyEditor {
public:
    BaselineEditor(GnssContext& context, PropertyTree& tree,
                   const JqDomain::Gnss::Baseline& baseline,
                   const JqDomain::Gnss::BaselineGeometryRow& geometry);

    QString store() override;

private:
    void addConstraintDifference();

    std::string m_id;
    QCheckBox* m_use;
};

/// The rows dX, dY and dZ.
void AddVectorRows(PropertyTree& tree, PropertyTree::Row* group,
                   const JqDomain::Gnss::Triple& delta);

} // namespace DuVazuVa
