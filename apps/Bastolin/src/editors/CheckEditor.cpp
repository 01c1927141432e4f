#include "editors/CheckEditor.h"

#include "tables/GnssTexts.h"

#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

QString LimitsText(const QualityEvaluation& evaluation)
{
    QStringList lines;
    for (const auto& [name, limit] : {std::pair("分量 ≤ ", evaluation.componentLimitMm),
                                      {"全长/较差 ≤ ", evaluation.totalLimitMm},
                                      {"水平 ≤ ", evaluation.horizontalLimitMm},
                                      {"垂直 ≤ ", evaluation.verticalLimitMm}})
        if (limit >= 0)
            lines << name + FormatNumberText(limit) + " mm";
    if (evaluation.maxEdges > 0)
        lines << "边数 ≤ " + QString::number(evaluation.maxEdges);
    return lines.join('\n');
}

} // namespace

CheckEditor::CheckEditor(GnssContext& context, PropertyTree& tree, const QualityCheckItem& check)
    : PropertyEditor(context, tree)
{
    const QualityEvaluation& evaluation = VerdictOf(check);
    Row* group = tree.addGroup("检核依据");
    const auto addUnlessEmpty = [&](const char* label, const QString& value) {
        if (!value.isEmpty())
            tree.addValue(group, label, value);
    };

    tree.addValue(group, "项目", ToQString(check.name));
    tree.addValue(group, "结论", QualityStatusText(evaluation.status));
    tree.addValue(group, "规范条款", ToQString(check.clause));
    if (check.kind != QualityCheckKind::PointPrecision &&
        check.kind != QualityCheckKind::BaselinePrecision) {
        tree.addValue(group, "分量 (mm)",
                      "X " + FormatNumberText(check.component1Mm) + "\nY " +
                          FormatNumberText(check.component2Mm) + "\nZ " +
                          FormatNumberText(check.component3Mm));
        tree.addValue(group, "全长/较差 (mm)", FormatNumberText(check.totalMm));
    }
    addUnlessEmpty("限差", LimitsText(evaluation));
    tree.addValue(group, "判定依据", ToQString(check.message));
    addUnlessEmpty("说明", ToQString(evaluation.basis));
    addUnlessEmpty("组成基线", ToQStringList(check.baselineIds).join('\n'));
    if (evaluation.lengthErrorLimitMm >= 0)
        tree.addValue(group, "边长中误差限差",
                      FormatNumberText(evaluation.lengthErrorLimitMm) + " mm");
    addButtons(group, check);
}

void CheckEditor::addButtons(Row* group, const QualityCheckItem& check)
{
    connect(tree().addButton(group, "在网图中查看", "fit"), &QPushButton::clicked,
            &context().requests, &GnssRequests::showSelectionInNetwork);

    if (check.kind > QualityCheckKind::AsynchronousLoop || !IsExceeded(StatusOf(check)) ||
        check.baselineIds.empty())
        return;
    connect(tree().addButton(group, "返回基线处理", "baseline", "gnssReturnToBaselineProcessing"),
            &QPushButton::clicked, this, [this, ids = ToQStringList(check.baselineIds)] {
                selection().selectBaselines(ids);
                context().pages.showPage(GnssPageId::Baselines);
                state().appendLog(
                    QString("已选中超限检核涉及的 %1 条基线，可执行处理选中基线").arg(ids.size()));
            });
}

} // namespace DuVazuVa
