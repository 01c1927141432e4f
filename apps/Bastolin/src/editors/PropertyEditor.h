#pragma once

#include "editors/PropertyTree.h"
#include "window/GnssContext.h"

namespace DuVazuVa {

/// Adds its rows to a tree in its constructor, and belongs to that tree. A rebuild of the panel
/// deletes both from the event loop, so an editor may refresh the window from its own slots. It
/// keeps names and copies, never a pointer into the project.
class PropertyEditor : public QObject {
protected:
    using Row = PropertyTree::Row;

    PropertyEditor(GnssContext& context, PropertyTree& tree)
        : QObject(&tree), m_context(context), m_tree(tree)
    {
    }

    GnssContext& context() const { return m_context; }
    PropertyTree& tree() const { return m_tree; }
    GnssStateController& state() const { return m_context.state; }
    GnssSelectionController& selection() const { return m_context.selection; }
    JqWorkflow::GnssProjectController& controller() const { return state().controller(); }
    const JqDomain::Gnss::Project& project() const { return state().project(); }

private:
    GnssContext& m_context;
    PropertyTree& m_tree;
};

} // namespace DuVazuVa
