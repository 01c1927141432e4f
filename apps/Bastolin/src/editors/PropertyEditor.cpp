#include "editors/PropertyEditor.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>

namespace DuVazuVa {
namespace {

QVariant ContentOf(const QWidget* input)
{
    if (const auto* edit = qobject_cast<const QLineEdit*>(input))
        return edit->text();
    if (const auto* choice = qobject_cast<const QComboBox*>(input))
        return choice->currentText();
    return static_cast<const QCheckBox*>(input)->isChecked();
}

/// A text that only follows what was typed elsewhere is none of the user's.
bool IsByUser(const QWidget* input, const QWidget* panel)
{
    const auto* edit = qobject_cast<const QLineEdit*>(input);
    return input->isEnabledTo(panel) && (!edit || (edit->isModified() && !edit->isReadOnly()));
}

} // namespace

void PropertyEditor::watchInputs(const QList<QWidget*>& inputs)
{
    m_inputs = inputs;
    m_stored.clear();
    for (const QWidget* input : m_inputs)
        m_stored << ContentOf(input);
}

std::vector<PropertyEdit> PropertyEditor::edits() const
{
    std::vector<PropertyEdit> found;
    for (qsizetype i = 0; i < m_inputs.size(); ++i)
        if (QVariant content = ContentOf(m_inputs[i]);
            content != m_stored[i] && IsByUser(m_inputs[i], &m_tree))
            found.push_back({m_inputs[i]->objectName(), std::move(content)});
    return found;
}

bool EnterAgain(const QWidget& panel, const PropertyEdit& edit)
{
    auto* input = panel.findChild<QWidget*>(edit.input);
    if (!input || !input->isEnabledTo(&panel))
        return false;
    if (auto* line = qobject_cast<QLineEdit*>(input)) {
        if (line->isReadOnly())
            return false;
        line->selectAll();
        line->del();
        line->insert(edit.content.toString());
    } else if (auto* choice = qobject_cast<QComboBox*>(input)) {
        choice->setCurrentIndex(choice->findText(edit.content.toString()));
        emit choice->activated(choice->currentIndex());
    } else if (auto* box = qobject_cast<QCheckBox*>(input)) {
        box->setChecked(edit.content.toBool());
    } else {
        return false;
    }
    return true;
}

} // namespace DuVazuVa
