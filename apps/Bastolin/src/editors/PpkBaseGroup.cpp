#include "editors/PpkBaseGroup.h"

#include "editors/EditorTexts.h"
#include "text/Utf8.h"

namespace DuVazuVa {

using JqDomain::Gnss::Triple;

namespace {

struct BaseCoordinate {
    QString label;
    QString timeWord;
    QString keyPrefix;
    QString source;
    std::optional<Triple> geodetic;
};

QString SourceText(const BaseCoordinate& base)
{
    if (base.source.isEmpty())
        return "未记录，重算后可查看";
    if (!base.geodetic)
        return "不可用：" + base.source;
    return base.source +
           (base.source.startsWith("控制点：") ? "（经纬度＋大地高）" : "（未使用控制点）");
}

void AddRows(PropertyTree& tree, PropertyTree::Row* group, const BaseCoordinate& base)
{
    tree.addValue(group, base.label, SourceText(base), base.keyPrefix + "Source");
    if (!base.geodetic)
        return;
    const auto [latitude, longitude, height] = GeodeticTexts(*base.geodetic, 3);
    tree.addValue(group, base.timeWord + "纬度 B", latitude, base.keyPrefix + "Latitude");
    tree.addValue(group, base.timeWord + "经度 L", longitude, base.keyPrefix + "Longitude");
    tree.addValue(group, base.timeWord + "大地高 (m)", height, base.keyPrefix + "Height");
}

} // namespace

void AddPpkBaseCoordinateGroup(PropertyTree& tree,
                               const JqWorkflow::GnssProjectController& controller,
                               const std::string& baseFileId,
                               const JqDomain::Gnss::BaselineTask* task)
{
    auto* group = tree.addGroup("PPK 基站坐标");
    group->setToolTip(
        0, "用于 PPK 解算，与网平差约束分别设置。坐标为地面点，解算时另应用基站天线高。");

    std::string source;
    const auto file = controller.PpkBaseObservation(baseFileId, &source);
    AddRows(tree, group,
            {"将采用", "本次", "ppkBasePlanned", ToQString(source),
             file.hasPosition ? std::optional(controller.ConvertGeodetic(file.position, true))
                              : std::nullopt});
    if (!task || !task->hasResult)
        return;
    const QString used = ToQString(task->result.ppkBaseCoordinateSource);
    AddRows(tree, group,
            {task->current ? "已采用" : "上次采用（待重算）", "上次", "ppkBaseUsed", used,
             used.isEmpty() ? std::nullopt : std::optional(task->result.ppkBaseGeodetic)});
}

} // namespace DuVazuVa
