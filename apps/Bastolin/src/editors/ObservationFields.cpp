#include "editors/ObservationFields.h"

#include "gnss/AntennaAssignment.h"
#include "tables/NumberEdit.h"

#include <QComboBox>
#include <QLineEdit>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

bool HasRecordPoints(const ObservationFile& file)
{
    return file.recordPoint || !file.occupations.empty();
}

std::optional<double> StoredMeasuredHeight(const ObservationFile& file)
{
    if (file.hasMeasuredHeight)
        return file.measuredHeight;
    if (file.hasAntennaDelta && !IsHcnFile(file))
        return JqService::Gnss::ObservationAntennaHeight(file);
    return {};
}

QComboBox* AddChoice(PropertyTree& tree, PropertyTree::Row* group, const QString& label,
                     const QString& objectName, const QString& placeholder,
                     const QStringList& entries)
{
    auto* choice = new QComboBox;
    choice->setObjectName(objectName);
    choice->setPlaceholderText(placeholder);
    choice->addItems(entries);
    choice->setCurrentIndex(-1);
    tree.addEditor(group, label, choice);
    return choice;
}

QComboBox* AddModeChoice(PropertyTree& tree, PropertyTree::Row* group)
{
    return AddChoice(tree, group, "类型", "gnssObservationModeEdit", "多个值",
                     {ObservationMode::Static, ObservationMode::Kinematic});
}

QComboBox* AddMethodChoice(PropertyTree& tree, PropertyTree::Row* group, const QString& placeholder)
{
    return AddChoice(tree, group, "量至", "gnssObservationMethodEdit", placeholder,
                     {"底部高（杆高）", "斜高", "相位中心高"});
}

QLineEdit* AddMeasuredHeightEdit(PropertyTree& tree, PropertyTree::Row* group,
                                 std::optional<double> height)
{
    QLineEdit* edit = tree.addNumberEdit(group, "量高 (m)", "gnssObservationMeasuredHeightEdit");
    edit->setPlaceholderText("未提供");
    if (height)
        SetNumberText(edit, *height, 4);
    return edit;
}

} // namespace DuVazuVa
