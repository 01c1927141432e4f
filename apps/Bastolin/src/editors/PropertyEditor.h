#pragma once

#include "editors/PropertyTree.h"
#include "window/GnssContext.h"

namespace DuVazuVa {

/// What the user has put into an input, by the input's object name.
struct PropertyEdit {
    QString input;
    QVariant content;
};

/// Adds its rows to a tree in its constructor, and belongs to that tree. A rebuild of the panel
/// deletes both from the event loop, so an editor may refresh the window from its own slots. It
/// keeps names and copies, never a pointer into the project.
class PropertyEditor : public QObject {
public:
    /// What has been typed or chosen and waits for the editor's button, in the order of the rows.
    std::vector<PropertyEdit> edits() const;
    /// The button: stores the edits, refreshes the window, and returns the user's message, which is
    /// empty on success.
    virtual QString store() { return {}; }
    /// They count as stored. `store` does this before it refreshes the window.
    void forgetEdits() { watchInputs(m_inputs); }

protected:
    using Row = PropertyTree::Row;

    PropertyEditor(GnssContext& context, PropertyTree& tree)
        : QObject(&tree), m_context(context), m_tree(tree)
    {
    }

    /// The last step of a constructor: these line edits, lists and boxes wait for the button.
    void watchInputs(const QList<QWidget*>& inputs);
    GnssContext& context() const { return m_context; }
    PropertyTree& tree() const { return m_tree; }
    GnssStateController& state() const { return m_context.state; }
    GnssSelectionController& selection() const { return m_context.selection; }
    JqWorkflow::GnssProjectController& controller() const { return state().controller(); }
    const JqDomain::Gnss::Project& project() const { return state().project(); }

private:
    GnssContext& m_context;
    PropertyTree& m_tree;
    QList<QWidget*> m_inputs;
    QList<QVariant> m_stored; // what they showed when nothing was edited
};

/// Puts the edit into the input of that name, as the user would; false if there is none to edit.
bool EnterAgain(const QWidget& panel, const PropertyEdit& edit);

} // namespace DuVazuVa
