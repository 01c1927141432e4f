#pragma once

#include "editors/PropertyEditor.h"

namespace DuVazuVa {

/// How a baseline was processed, and whether it may be processed again.
class BaselineTaskEditor : public PropertyEditor {
public:
    BaselineTaskEditor(GnssContext& context, PropertyTree& tree,
                       const JqDomain::Gnss::BaselineTask& task);

private:
    using BaselineTask = JqDomain::Gnss::BaselineTask;

    void addStateRows(const BaselineTask& task);
    void addProcessingRows(const BaselineTask& task);
    void addEpochRows(const JqDomain::Gnss::Baseline& result);
    void addFitRows(const JqDomain::Gnss::Baseline& result);
    void addButtons(const BaselineTask& task);
    void addFolderButton(const QString& text, const QString& icon, const std::string& folder);
    void addQualityHints(const BaselineTask& task);
    void addHistoryGroups(const BaselineTask& task);

    Row* m_group = nullptr;
};

} // namespace DuVazuVa
