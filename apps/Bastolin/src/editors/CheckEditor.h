#pragma once

#include "editors/PropertyEditor.h"

namespace DuVazuVa {

/// What a quality check found and what it was measured against, with the way to its baselines.
class CheckEditor : public PropertyEditor {
public:
    CheckEditor(GnssContext& context, PropertyTree& tree,
                const JqDomain::Gnss::QualityCheckItem& check);

private:
    void addButtons(Row* group, const JqDomain::Gnss::QualityCheckItem& check);
};

} // namespace DuVazuVa
