#include "editors/ObservationFields.h"

#include "gnss/AntennaAssignment.h"
#include "tables/NumberEdit.h"

#include <QComboBox>
#include <QLineEdit>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

const ObservationFile* FindObservation(const Project& project, const std::string& id)
{
    const auto found = std::ranges::find(project.files, id, &ObservationFile::id);
    return found == project.files.end() ? nullptr : &*found;
}

bool CanBePpkBase(const ObservationFile& file)
{
    return file.mode == "静态" && !file.recordPoint;
}

bool HasRecordPoints(const ObservationFile& file)
{
    return file.recordPoint || !file.occupations.empty();
}

std::optional<double> StoredMeasuredHeight(const ObservationFile& file)
{
    if (file.hasMeasuredHeight)
        return file.measuredHeight;
    if (file.hasAntennaDelta && !file.version.starts_with("HCN "))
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
    return AddChoice(tree, group, "类型", "gnssObservationModeEdit", "多个值", {"静态", "动态"});
}

QComboBox* AddMethodChoice(PropertyTree& tree, PropertyTree::Row* group, const QString& placeholder)
{
    return AddChoice(tree, group, "量至", "gnssObservationMethodEdit", placeholder,
                     {"底部高（杆高）", "斜高", "相位中心高"});
}

QLineEdit* AddMeasuredHeightEdit(PropertyTree& tree, PropertyTree::Row* group,
                                 std::optional<double> height)
{
    QLineEdit* edit = tree.addLineEdit(group, "量高 (m)", "gnssObservationMeasuredHeightEdit");
    edit->setPlaceholderText("未提供");
    if (height)
        SetNumberText(edit, *height, 4);
    return edit;
}

} // namespace DuVazuVa
