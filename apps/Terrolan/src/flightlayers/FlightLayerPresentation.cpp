#include "flightlayers/FlightLayerPresentation.h"

#include "profile/FlightStripPalette.h"
#include "text/FixedText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QTableWidget>
#include <QTreeWidget>

#include <map>

namespace Terrolan {
namespace {

using namespace JqDomain;

constexpr int KindRole = Qt::UserRole, IndexRole = Qt::UserRole + 1, NameRole = Qt::UserRole + 2;

QString FileName(const std::string& path)
{
    return QFileInfo(ToQString(path)).fileName();
}

QString GpsSpan(const auto& record)
{
    return QString("GPS %1～%2")
        .arg(FixedText(record.startGpsTime, 3), FixedText(record.endGpsTime, 3));
}

QTreeWidgetItem* AddItem(auto* parent, const FlightTreeEntry& entry, const QString& text,
                         std::uint64_t count, const QString& toolTip = {})
{
    auto* item = new QTreeWidgetItem(parent, QStringList{text, QString::number(count)});
    item->setData(0, KindRole, int(entry.kind));
    item->setData(0, IndexRole, entry.index);
    item->setData(0, NameRole, entry.name);
    item->setToolTip(0, toolTip.isEmpty() ? text : toolTip);
    return item;
}

std::map<int, std::uint64_t> CountBy(int FlightLayerTrackPoint::*key,
                                     const std::vector<FlightLayerTrackPoint>& points)
{
    std::map<int, std::uint64_t> counts;
    for (const FlightLayerTrackPoint& point : points)
        ++counts[point.*key];
    return counts;
}

void AddSegment(QTreeWidgetItem* root, const FlightLayerTrackSegment& segment, std::uint64_t count,
                const std::vector<std::string>& sbetFiles)
{
    QStringList names, lines;
    for (const int file : segment.sourceFiles) {
        names << FileName(sbetFiles[file]);
        lines << ToQString(sbetFiles[file]);
    }
    lines << GpsSpan(segment) + (segment.splitByBreak ? "；由时间断裂切分" : "；文件起始连续段");
    const QString number = QString::number(segment.index + 1), name = names.join(" + ");
    const QString text = names.size() > 1
                             ? QString("连续航迹段 %1：%2（已拼接）").arg(number, name)
                             : QString("连续航迹段 %1：%2（分段%3）")
                                   .arg(number, name, QString::number(segment.sourcePart + 1));
    AddItem(root, {FlightTreeEntry::Trajectory, segment.index, name}, text, count,
            lines.join('\n'));
}

} // namespace

FlightTreeEntry FlightTreeEntry::of(const QTreeWidgetItem* item)
{
    return item ? FlightTreeEntry{Kind(item->data(0, KindRole).toInt()),
                                  item->data(0, IndexRole).toInt(),
                                  item->data(0, NameRole).toString()}
                : FlightTreeEntry();
}

void FillProjectTree(QTreeWidget& tree, const TerraProjectDiscoveryResult& project)
{
    auto ofFile = CountBy(&FlightLayerTrackPoint::segmentIndex, project.trackPoints),
         ofSortie = CountBy(&FlightLayerTrackPoint::sortieIndex, project.trackPoints);
    tree.clear();
    QTreeWidgetItem* root =
        AddItem(&tree, {}, QString("智图项目（%1 个实际架次）").arg(project.sorties.size()),
                project.trackPoints.size());
    for (int index = 0, file = 0; const TerraSortie& sortie : project.sorties) {
        QTreeWidgetItem* parent = AddItem(
            root, {FlightTreeEntry::Sortie, index},
            QString("架次 %1：%2").arg(index + 1).arg(ToQString(sortie.label)), ofSortie[index]);
        for (const std::string& path : sortie.sbetFiles) {
            AddItem(parent, {FlightTreeEntry::Trajectory, file, FileName(path)},
                    QString("航迹文件 %1：%2").arg(parent->childCount() + 1).arg(FileName(path)),
                    ofFile[file], ToQString(path));
            ++file;
        }
        ++index;
    }
    root->setExpanded(true);
    tree.setCurrentItem(root);
}

void FillResultTree(QTreeWidget& tree, const FlightLayerAnalysisResult& result)
{
    auto ofSegment = CountBy(&FlightLayerTrackPoint::segmentIndex, result.trackPoints);
    tree.clear();
    QTreeWidgetItem* root = AddItem(
        &tree, {FlightTreeEntry::Sortie},
        QString("架次 %1（%2 条航带）").arg(ToQString(result.sortieId)).arg(result.strips.size()),
        result.sampledPoints);
    for (const FlightLayerTrackSegment& segment : result.trackSegments)
        AddSegment(root, segment, ofSegment[segment.index], result.sbetFiles);
    for (const FlightLayerStrip& strip : result.strips) {
        QPixmap icon(12, 12);
        icon.fill(StripQColor(strip.index));
        AddItem(root->child(strip.segmentIndex), {FlightTreeEntry::Strip, strip.index},
                QString("航带 %1").arg(strip.index + 1), strip.sampleCount,
                QString("长度 %1 m；").arg(FixedText(strip.length, 1)) + GpsSpan(strip))
            ->setIcon(0, icon);
    }
    tree.expandAll();
    tree.setCurrentItem(root);
}

void FillPairTable(QTableWidget& table, const std::vector<FlightLayerOverlapPair>& pairs)
{
    table.setRowCount(pairs.size());
    for (int row = 0; const FlightLayerOverlapPair& pair : pairs) {
        const QString toolTip =
            QString(
                "候选 %1；有效 %2；拒绝 %3（支持不足 %4、拟合不合格 %5、法向不一致 %6、距离离群 %7）")
                .arg(pair.candidateCells)
                .arg(pair.reliablePlanes)
                .arg(pair.rejectedCells)
                .arg(pair.insufficientSupport)
                .arg(pair.fitFailed)
                .arg(pair.normalInconsistent)
                .arg(pair.distanceOutliers);
        const QStringList cells{
            QString("%1 / %2").arg(pair.firstStrip + 1).arg(pair.secondStrip + 1),
            QString::number(pair.reliablePlanes),
            pair.reliable ? FixedText(pair.medianNormalDifference, 4) : "无可靠对应",
            FixedText(pair.mad, 4),
            FixedText(pair.rmse, 4),
            FixedText(pair.p95NormalDifference, 4),
            FixedText(pair.roughness, 4)};
        for (int column = 0; const QString& text : cells) {
            auto* cell = new QTableWidgetItem(text);
            cell->setTextAlignment(Qt::AlignCenter);
            cell->setToolTip(toolTip);
            table.setItem(row, column++, cell);
        }
        ++row;
    }
    table.resizeColumnsToContents();
}

QColor StripQColor(int strip)
{
    const auto [red, green, blue] = StripColor(strip);
    return QColor::fromRgbF(red, green, blue);
}

QString SortieSummaryText(const TerraSortie& sortie, const QString& packagePath)
{
    return QStringList{
        GpsSpan(sortie) +
            QString("（%1 秒）").arg(FixedText(sortie.endGpsTime - sortie.startGpsTime, 1)),
        QString("SBET %1 段，SMRMSG %2 个")
            .arg(sortie.sbetFiles.size())
            .arg(sortie.smrmsgFiles.size()),
        QString("候选瓦片 %1 个，约 %2 GiB")
            .arg(sortie.lasFiles.size())
            .arg(FixedText(sortie.totalBytes / double(1 << 30), 2)),
        "点云包：" + (packagePath.isEmpty() ? "尚未加载" : packagePath),
    }
        .join('\n');
}

QString ConclusionText(const FlightLayerAnalysisResult& result)
{
    const FlightLayerDiagnosisSummary& counts = result.diagnosis;
    QStringList paragraphs{
        "架次：" + ToQString(result.sortieId),
        result.layeringSignificant ? "存在设备系统误差证据"
        : counts.layeringFlagged   ? "存在明显分层，暂未形成设备系统误差证据"
                                   : "暂未形成设备系统误差证据",
        ToQString(result.conclusion),
        ToQString(result.trajectorySummary),
        ToQString(result.l3Summary),
        QString(
            "可靠/无可靠对应航带对：%1/%2；稳定偏差：%3；中位法向差≥0.10米：%4；P95法向差>0.30米：%5")
            .arg(counts.usablePairs)
            .arg(counts.noReliablePlanePairs)
            .arg(counts.stableOffsetPairs)
            .arg(counts.medianAtLeast10cmPairs)
            .arg(counts.p95Over30cmPairs),
        "每航带唯一刚体参数网络：" + ToQString(result.rigidNetwork.state) +
            (result.rigidNetwork.accepted
                 ? "\n可在视图右上角切换原始/改正后预览；预览不修改原始点云，也不代表横滚或俯仰安装角解算结果。"
                 : "\n未通过独立安全验证，仅显示原始分层诊断；不输出安装角或改正值。"),
    };
    for (const std::string& warning : result.warnings)
        paragraphs << "警告：" + ToQString(warning);
    return paragraphs.join("\n\n");
}

QString BudgetText(const FlightLayerAnalysisBudget& budget)
{
    return ToQString(budget.summary) +
           QString(
               "\n任务预算：%1 MiB\n系统保留：%2 MiB\n抽样上限：%3 点\n并发上限：%4\n局部面尺度：约15/25/35米（自动）")
               .arg(budget.taskBudgetBytes >> 20)
               .arg(budget.systemReserveBytes >> 20)
               .arg(budget.sampleCap)
               .arg(budget.concurrency);
}

QString ProgressText(const FlightLayerAnalysisProgress& progress)
{
    QString text = QStringList{"检查输入", "识别航带", "抽样点云", "建立重叠",
                               "加密重叠", "计算指标", "准备预览"}
                       .value(int(progress.stage), "处理中");
    if (progress.totalPoints != 0)
        text += QString("：%1 / %2 点，当前保留 %3")
                    .arg(progress.processedPoints)
                    .arg(progress.totalPoints)
                    .arg(progress.keptSamples);
    if (progress.workingSetBytes != 0)
        text += QString("，工作集 %1 MiB").arg(progress.workingSetBytes >> 20);
    return text;
}

} // namespace Terrolan
