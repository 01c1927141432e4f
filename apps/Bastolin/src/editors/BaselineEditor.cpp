#include "editors/BaselineEditor.h"

#include "editors/EditorTexts.h"
#include "tables/GnssTexts.h"
#include "tables/TableContent.h"

#include <QCheckBox>
#include <QPushButton>

#include <cmath>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

void AddVectorRows(PropertyTree& tree, PropertyTree::Row* group, const Triple& delta)
{
    for (int axis = 0; const char* label : {"dX (m)", "dY (m)", "dZ (m)"})
        tree.addValue(group, label, FormatNumberText(delta[axis++]));
}

BaselineEditor::BaselineEditor(GnssContext& context, PropertyTree& tree, const Baseline& baseline,
                               const BaselineGeometryRow& geometry)
    : PropertyEditor(context, tree), m_id(baseline.id), m_use(new QCheckBox)
{
    Row* group = tree.addGroup("基线属性");
    tree.addValue(group, "起点", ToQString(baseline.from));
    tree.addValue(group, "终点", ToQString(baseline.to));
    m_use->setObjectName("gnssBaselineUse");
    m_use->setChecked(baseline.enabled);
    tree.addEditor(group, "参与平差", m_use);
    AddVectorRows(tree, group, baseline.delta);

    const auto [dx, dy, dz] = baseline.delta;
    const auto local = [&](double value) { return NumberOrDash(geometry.valid, value); };
    tree.addValue(group, "斜距 (m)", FormatNumberText(std::hypot(dx, dy, dz)),
                  "baselineSlopeDistance");
    tree.addValue(group, "平距 (m)", local(geometry.horizontalDistance),
                  "baselineHorizontalDistance");
    tree.addValue(group, "高差 (m)", local(geometry.heightDifference), "baselineHeightDifference");
    tree.addValue(group, "开始时间", FormatUtcDateTime(ToQString(baseline.observationStart)));
    tree.addValue(group, "结束时间", FormatUtcDateTime(ToQString(baseline.observationEnd)));
    connect(tree.addButton(group, "应用参与状态", "apply", "gnssBaselineUseApply"),
            &QPushButton::clicked, this, [this] {
                if (const QString error = store(); !error.isEmpty())
                    state().showError(error);
            });
    watchInputs({m_use});

    Row* covariance = tree.addGroup("协方差 (m²)", false);
    for (int i = 0; const char* label : {"XX", "XY", "XZ", "YY", "YZ", "ZZ"})
        tree.addValue(covariance, label, FormatCovariance(baseline.covariance[i++]));
    addConstraintDifference();
}

void BaselineEditor::addConstraintDifference()
{
    const AdjustmentResult* result = state().currentResult(ResultView::Baselines);
    if (!result)
        return;
    const auto& checks = result->qualityChecks.items;
    const auto check = std::ranges::find_if(checks, [this](const QualityCheckItem& item) {
        return item.kind == QualityCheckKind::ConstraintDifference && item.name == m_id &&
               !item.evaluations.empty();
    });
    if (check == checks.end())
        return;

    Row* group = tree().addGroup("约束前后改正数较差");
    tree().addValue(group, "X (mm)", FormatNumberText(check->component1Mm));
    tree().addValue(group, "Y (mm)", FormatNumberText(check->component2Mm));
    tree().addValue(group, "Z (mm)", FormatNumberText(check->component3Mm));
    if (const double limit = check->evaluations.front().componentLimitMm; limit >= 0)
        tree().addValue(group, "分量限差", FormatNumberText(limit) + " mm");
    tree().addValue(group, "结论", QualityStatusText(StatusOf(*check)));
    tree().addValue(group, "规范条款", ToQString(check->clause));
}

QString BaselineEditor::store()
{
    if (!state().findBaseline(ToQString(m_id)) || state().isLocked())
        return {};
    if (const auto error = controller().SetBaselineUse(m_id, m_use->isChecked()); !error.empty())
        return ToQString(error);
    forgetEdits();
    state().refresh();
    state().appendLog(QString("已更新基线 %1 的参与状态，相关成果待重算").arg(ToQString(m_id)));
    return {};
}

} // namespace DuVazuVa
