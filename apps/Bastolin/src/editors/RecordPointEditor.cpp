#include "editors/RecordPointEditor.h"

#include "editors/EditorTexts.h"
#include "editors/ObservationFields.h"
#include "gnss/baselines/BaselineTasks.h"
#include "tables/GnssTexts.h"

#include <QLineEdit>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

RecordPointEditor::RecordPointEditor(GnssContext& context, PropertyTree& tree, Row* group,
                                     const QString& label, RecordPointLink link,
                                     const QString& name)
    : PropertyEditor(context, tree), m_link(std::move(link)), m_revision(controller().Revision()),
      m_shownName(name), m_name(tree.addLineEdit(group, label, "gnssPpkPointName", name))
{
    const ObservationFile* file = JqAlgorithm::Gnss::FindObservationFile(project(), m_link.fileId);
    if (file && m_link.recordIndex >= 1 && m_link.recordIndex <= std::ssize(file->occupations))
        addHeightRows(group, file->occupations[m_link.recordIndex - 1]);
    m_error = tree.addMessage(group, "提示", "gnssPpkPointNameError");
    m_apply = tree.addButton(group, "应用", "apply", "gnssPpkPointNameApply");
    m_apply->setEnabled(false);
    connect(m_name, &QLineEdit::textChanged, this, &RecordPointEditor::updateButton);
    connect(m_apply, &QPushButton::clicked, this, &RecordPointEditor::store);
    watchInputs(m_height ? QList<QWidget*>{m_name, m_height} : QList<QWidget*>{m_name});
}

void RecordPointEditor::addHeightRows(Row* group, const ObservationOccupation& point)
{
    if (point.hasMeasuredHeight)
        m_shownHeight = FormatNumberText(point.measuredHeight, 4);
    m_height =
        tree().addNumberEdit(group, "记录量高 (m)", "gnssPpkPointMeasuredHeight", m_shownHeight);
    m_height->setPlaceholderText("未提供");
    m_height->setToolTip("只修改该记录点量高，按其量至和天线参数换算；相关基线需重新计算。");
    connect(m_height, &QLineEdit::textChanged, this, &RecordPointEditor::updateButton);

    tree().addValue(group, "量至", ToQString(point.measurementMethod));
    tree().addValue(group,
                    point.antennaHeightReference == PhaseCenterReference ? "相位中心高 (m)"
                                                                         : "ARP 高 (m)",
                    point.hasAntennaDelta ? FormatNumberText(point.antennaDelta[2], 4) : "待确认");
}

bool RecordPointEditor::isHeightChanged() const
{
    return m_height && m_height->text() != m_shownHeight;
}

void RecordPointEditor::updateButton()
{
    m_error.setText({});
    m_apply->setEnabled(m_name->text().trimmed() != m_shownName || isHeightChanged());
}

QString RecordPointEditor::store()
{
    if (state().isLocked())
        return {};
    const auto height = isHeightChanged() ? ReadMeasuredHeight(m_height->text()) : std::nullopt;
    QString error;
    if (controller().Revision() != m_revision)
        error = "工程已变化，请重新选择记录点后修改。";
    else if (isHeightChanged() && !height)
        error = InvalidHeightText;
    else
        error = write(m_name->text().trimmed(), height);
    if (!error.isEmpty())
        m_error.setText(error);
    return error;
}

QString RecordPointEditor::write(const QString& name, std::optional<double> height)
{
    const BaselineTask* selected = state().findTask(selection().currentTaskId());
    const std::string baseFile = selected ? selected->fromFile : std::string();
    const bool isLeft =
        selected ? selected->toFile != m_link.fileId || selected->recordIndex != m_link.recordIndex
                 : selection().key() != m_shownName; // for another object
    const std::string error = controller().EditRecordPoint(m_link.fileId, m_link.recordIndex,
                                                           ToUtf8StdString(name), height);
    if (!error.empty())
        return ToQString(error);

    // The selected task's id may have changed with the name.
    const auto task = std::ranges::find_if(project().tasks, [&](const BaselineTask& each) {
        return each.fromFile == baseFile && each.toFile == m_link.fileId &&
               each.recordIndex == m_link.recordIndex;
    });
    const bool isTask = task != project().tasks.end();
    const QString key = isTask ? ToQString(task->id) : name;
    state().appendLog(height ? "已修改记录点属性：" + name
                             : "已修改点名：" + m_shownName + " → " + name);
    forgetEdits();
    state().refresh();
    if (!isLeft)
        selection().selectItem(key, isTask);
    return {};
}

} // namespace DuVazuVa
