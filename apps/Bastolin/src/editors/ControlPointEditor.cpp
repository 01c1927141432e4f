#include "editors/ControlPointEditor.h"

#include "editors/EditorTexts.h"
#include "editors/PropertyDelegate.h"
#include "gnss/LocalFrame.h"
#include "tables/ControlPointTexts.h"
#include "tables/GnssTexts.h"
#include "tables/NumberEdit.h"
#include "text/FiniteNumber.h"
#include "window/DialogWidgets.h"
#include "window/GnssIcons.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

constexpr char ManualSource[] = "人工设置";

/// The point's estimated weights: those that the weighted adjustment used, else the screening's.
const ControlScreeningEntry* FindEstimate(const GnssStateController& state,
                                          const ControlPoint& point)
{
    if (const AdjustmentResult* weighted = state.currentResult(AdjustmentMode::Weighted)) {
        const auto& weights = weighted->controlWeights;
        const auto found = std::ranges::find(weights, point.id, &ControlScreeningEntry::name);
        if (found != weights.end())
            return &*found;
    }
    const ControlScreeningEntry* entry = FindControlScreening(state, point);
    return entry && entry->automaticWeight && CurrentScreening(state)->automaticWeightingAvailable
               ? entry
               : nullptr;
}

QString StandardizedResidualLine(const ControlScreeningEntry& entry)
{
    return "\n标准化残差：" + FormatNumberText(entry.maxStandardizedHorizontal) + " / " +
           FormatNumberText(entry.maxStandardizedVertical);
}

QString WeightDetailText(const GnssStateController& state, const ControlScreeningEntry* entry,
                         const ControlScreeningEntry* estimate)
{
    if (estimate && (estimate->upperBoundHorizontal || estimate->upperBoundVertical))
        return ToQString(estimate->precisionSource) + StandardizedResidualLine(*estimate);
    if (!entry || !entry->automaticWeight)
        return "未参与定权或尚无结果";
    if (!CurrentScreening(state)->automaticWeightingAvailable)
        return ScreeningMessage(state);
    return "水平 / 高程权系数：" + FormatNumberText(entry->weightHorizontal) + " / " +
           FormatNumberText(entry->weightVertical) + StandardizedResidualLine(*entry);
}

QString EstimateText(bool takesPart, const ControlScreeningEntry* entry,
                     double ControlScreeningEntry::*value, const QString& whileMissing)
{
    if (!takesPart)
        return NoValueText;
    return entry ? FormatNumberText(entry->*value, 4) : whileMissing;
}

void MarkComputed(QLineEdit* edit, bool isComputed)
{
    if (!isComputed)
        return;
    edit->setStyleSheet("color:#8a9199");
    edit->setToolTip(ComputedValueTip);
}

bool ReadSigma(const QLineEdit* edit, double& sigma)
{
    bool ok = false;
    sigma = ReadNumericEdit(edit, &ok);
    return ok && sigma > 0;
}

} // namespace

ControlPointEditor::ControlPointEditor(GnssContext& context, PropertyTree& tree, QBoxLayout& below,
                                       const ControlPoint& point)
    : PropertyEditor(context, tree), m_name(ToQString(point.id)),
      m_geodetic(controller().ConvertGeodetic(point.coordinate, true)),
      m_geodeticTexts(GeodeticTexts(m_geodetic, 3)), m_error(MakeTextLabel())
{
    addGeodeticGroup(point);
    addTargetGroup(point);
    addPrecisionGroup(point);
    addDetailGroup(point);

    m_error->setObjectName("controlInputError");
    m_error->setStyleSheet("color:#a93631");
    m_error->hide();
    auto* button = new QPushButton(GnssIcon("apply"), "应用");
    button->setObjectName("applyControlCoordinates");
    button->setCursor(Qt::PointingHandCursor);
    below.addWidget(m_error);
    below.addWidget(button);
    connect(button, &QPushButton::clicked, this, &ControlPointEditor::store);
    showScreening();
    QList<QWidget*> inputs;
    for (const auto& edits : {m_geodeticEdits, m_targetEdits})
        inputs.append({edits.begin(), edits.end()});
    watchInputs(inputs << m_sigmaH << m_sigmaV << m_precisionSource);
}

QWidget* ControlPointEditor::addSwitch(Row* group, const QString& label, const QString& objectName,
                                       bool checked, Request request, bool horizontal)
{
    auto* box = new QCheckBox;
    box->setObjectName(objectName);
    box->setChecked(checked);
    tree().addEditor(group, label, box);
    connect(box, &QCheckBox::toggled, this, [this, request, horizontal](bool on) {
        if (editablePoint())
            emit(context().requests.*request)(m_name, horizontal, on);
    });
    return box;
}

void ControlPointEditor::addGeodeticGroup(const ControlPoint& point)
{
    Row* group = tree().addGroup("大地坐标");
    addSwitch(group, "水平约束", "controlHorizontal", ConstrainsHorizontally(point),
              &GnssRequests::setControlConstraint, true);
    addSwitch(group, "高程约束", "controlVertical", ConstrainsVertically(point),
              &GnssRequests::setControlConstraint, false);
    for (int i = 0; const char* label : {"纬度 B", "经度 L", "h (m)"}) {
        m_geodeticEdits[i] = tree().addNumberEdit(
            group, label, "controlCoordinate" + QString::number(i), m_geodeticTexts[i]);
        MarkComputed(m_geodeticEdits[i++], !point.HasKnownPosition());
    }
    tree().addValue(group, "dE (m)", NoValueText, "screenResidual0");
    tree().addValue(group, "dN (m)", NoValueText, "screenResidual1");
    tree().addValue(group, "dU (m)", NoValueText, "screenResidual2");
    tree().addValue(group, "筛查状态", {}, "screenStatus");
}

void ControlPointEditor::addTargetGroup(const ControlPoint& point)
{
    const Triple target = PresentTarget(state(), point);
    Row* group = tree().addGroup("目标坐标");
    QWidget* plane =
        addSwitch(group, "固定平面", "targetHorizontal", point.hasTarget && point.targetHorizontal,
                  &GnssRequests::setControlTargetUse, true);
    QWidget* height =
        addSwitch(group, "固定高程", "targetVertical", point.hasTarget && point.targetVertical,
                  &GnssRequests::setControlTargetUse, false);
    height->setToolTip("正常高 H 约束需在坐标系统设置中明确高程异常 h-H");
    plane->setEnabled(point.hasTarget);
    height->setEnabled(point.hasTarget && point.hasTargetHeight);

    const auto& axes = project().projection;
    const char* labels[] = {axes.northPositive ? "X 北 (m)" : "X 南 (m)",
                            axes.eastPositive ? "Y 东 (m)" : "Y 西 (m)", "H (m)"};
    for (int i = 0; i < 3; ++i) {
        m_targetEdits[i] =
            tree().addNumberEdit(group, labels[i], "targetCoordinate" + QString::number(i));
        if (point.hasTarget && (i < 2 || point.hasTargetHeight))
            SetNumberText(m_targetEdits[i], target[i], 3);
        MarkComputed(m_targetEdits[i], i < 2 ? point.hasComputedPlace : point.hasComputedHeight);
    }
}

void ControlPointEditor::addPrecisionGroup(const ControlPoint& point)
{
    Row* group = tree().addGroup("精度");
    auto* weighting = new QComboBox;
    weighting->setObjectName("controlWeighting");
    weighting->addItems({"自动估权", "手工设置"});
    weighting->setCurrentIndex(point.automaticWeight ? 0 : 1);
    weighting->setEnabled(ConstrainsAnyComponent(point));
    tree().addEditor(group, "定权方式", weighting);
    connect(weighting, &QComboBox::currentIndexChanged, this,
            [this](int index) { setWeighting(index == 0); });

    const auto addSigma = [&](const char* label, const char* name, double sigma, bool takesPart) {
        QLineEdit* edit = tree().addNumberEdit(group, label, name);
        SetNumberText(edit, sigma, 3);
        edit->setPlaceholderText("待自动估权");
        edit->setReadOnly(point.automaticWeight);
        edit->setEnabled(takesPart);
        return edit;
    };
    m_sigmaH =
        addSigma("σH (m)", "controlSigmaH", point.horizontalSigma, ConstrainsHorizontally(point));
    m_sigmaV =
        addSigma("σV (m)", "controlSigmaV", point.verticalSigma, ConstrainsVertically(point));
    m_sigmaH->setToolTip("东、北各单分量标准差，单位米");
    m_sigmaV->setToolTip("天方向标准差，单位米");
}

void ControlPointEditor::addDetailGroup(const ControlPoint& point)
{
    Row* group = tree().addGroup("详细信息", false);
    tree().addValue(group, "坐标来源", ToQString(point.source));
    m_precisionSource = tree().addLineEdit(group, "精度依据", "controlPrecisionSource",
                                           ToQString(point.precisionSource));
    m_precisionSource->setReadOnly(point.automaticWeight);
    m_precisionSource->setCursorPosition(0);
    tree().addValue(group, "定权详情", {}, "screenWeightDetail");

    const char* labels[] = {"原始点号", "纬度 B",   "经度 L", "大地高 h",
                            "北坐标 X", "东坐标 Y", "高程 H"};
    const auto& imported = point.originalFields;
    for (std::size_t i = 0; i < imported.size() && !imported.front().empty(); ++i)
        if (!imported[i].empty())
            tree().addValue(group, labels[i], ToQString(imported[i]));
    tree().addValue(
        group, "说明",
        "七参数拟合用于控制点相容性筛查。σH 为东、北单分量精度；共同系统偏差不能由网内残差确定。");
}

void ControlPointEditor::showScreening()
{
    using Entry = ControlScreeningEntry;
    const ControlPoint* point = state().findControl(m_name);
    if (!point)
        return;
    const Entry* entry = FindControlScreening(state(), *point);
    const Entry* estimate = FindEstimate(state(), *point);
    const bool horizontal = ConstrainsHorizontally(*point);
    const bool vertical = ConstrainsVertically(*point);

    tree().setValue("screenResidual0",
                    EstimateText(horizontal, entry, &Entry::residualEast, NoValueText));
    tree().setValue("screenResidual1",
                    EstimateText(horizontal, entry, &Entry::residualNorth, NoValueText));
    tree().setValue("screenResidual2",
                    EstimateText(vertical, entry, &Entry::residualUp, NoValueText));

    const QString message = ScreeningMessage(state());
    tree().setValue("screenStatus", !entry && ConstrainsAnyComponent(*point) && !message.isEmpty()
                                        ? message
                                        : ControlScreeningStatusText(state(), *point));
    const bool flagged = entry && entry->automaticWeight && entry->flagged;
    Row* status = tree().findValueRow("screenStatus");
    QFont font = tree().font();
    font.setBold(flagged);
    status->setFont(1, font);
    status->setForeground(1, flagged ? PropertyDelegate::AlertTextColor
                                     : PropertyDelegate::QuietTextColor);

    tree().setValue("screenWeightDetail", WeightDetailText(state(), entry, estimate));
    if (point->automaticWeight) {
        m_sigmaH->setText(EstimateText(horizontal, estimate, &Entry::sigmaHorizontal, {}));
        m_sigmaV->setText(EstimateText(vertical, estimate, &Entry::sigmaVertical, {}));
    }
}

const ControlPoint* ControlPointEditor::editablePoint() const
{
    return state().isLocked() ? nullptr : state().findControl(m_name);
}

std::size_t ControlPointEditor::indexOf(const ControlPoint& stored) const
{
    return std::size_t(&stored - project().controls.data());
}

void ControlPointEditor::setWeighting(bool automatic)
{
    const ControlPoint* stored = editablePoint();
    if (!stored)
        return;
    ControlPoint point = *stored;
    if (const auto* estimate = FindEstimate(state(), point);
        estimate && point.automaticWeight && !automatic) {
        point.horizontalSigma = estimate->sigmaHorizontal;
        point.verticalSigma = estimate->sigmaVertical;
    }
    point.automaticWeight = automatic;
    point.precisionSource = automatic ? AutomaticPrecisionSource : ManualSource;
    state().finishEdit(controller().SetControlPoint(indexOf(*stored), point));
}

QString ControlPointEditor::store()
{
    const ControlPoint* stored = editablePoint();
    if (!stored) {
        if (!state().isLocked())
            forgetEdits(); // the point has been removed
        return {};
    }
    ControlPoint point = *stored;
    QString error;
    if (!readCoordinate(point))
        error = "请填写有效的纬度、经度和大地高";
    else if (!readTarget(point))
        error = "请填写有效的北坐标、东坐标和正常高 H";
    else if (!readManualSigmas(point))
        error = "参与分量的手工标准差必须大于 0";
    else
        error = ToQString(controller().SetControlPoint(indexOf(*stored), point));

    m_error->setText(error);
    m_error->setVisible(!error.isEmpty());
    if (error.isEmpty()) {
        forgetEdits();
        state().refresh();
    }
    return error;
}

bool ControlPointEditor::readCoordinate(ControlPoint& point) const
{
    const auto isBlank = [](const QLineEdit* edit) { return edit->text().trimmed().isEmpty(); };
    if (std::ranges::all_of(m_geodeticEdits, isBlank)) {
        point.hasComputedPosition = true;
        return true;
    }
    Triple geodetic = m_geodetic;
    bool changed = false;
    for (int i = 0; i < 3; ++i) {
        const QString text = m_geodeticEdits[i]->text();
        if (text == m_geodeticTexts[i])
            continue;
        const auto value = i < 2 ? ReadAngle(text) : JqShared::FiniteNumber(text);
        if (!value)
            return false;
        geodetic[i] = *value;
        changed = true;
    }
    if (!changed)
        return true;
    if (!JqAlgorithm::Gnss::IsPlausibleGeodetic(geodetic))
        return false;
    point.coordinate = controller().ConvertGeodetic(geodetic, false);
    return IsInGeocentricRange(point.coordinate);
}

bool ControlPointEditor::readTarget(ControlPoint& point) const
{
    const auto isBlank = [this](int i) { return m_targetEdits[i]->text().trimmed().isEmpty(); };
    const auto isTyped = [this](int i) { return m_targetEdits[i]->isModified(); };
    const auto read = [&](int i) {
        bool ok = false;
        point.target[i] = ReadNumericEdit(m_targetEdits[i], &ok);
        return ok;
    };
    if (!isTyped(0) && !isTyped(1) && !isTyped(2))
        return true;
    if (isTyped(0) || isTyped(1) ||
        !point.hasTarget) { // without them, the height has none beside it
        point.hasComputedPlace = isBlank(0) && isBlank(1);
        if (point.hasComputedPlace ? !project().projection.configured : !read(0) || !read(1))
            return false;
    }
    if (isTyped(2)) {
        point.hasComputedHeight = false;
        if (!isBlank(2) && !read(2))
            return false;
        point.SetTargetHeight(isBlank(2) ? std::nullopt : std::optional(point.target[2]));
    } else if (!point.hasTarget) {
        point.SetTargetHeight(std::nullopt);
    }
    return point.hasTarget = true;
}

bool ControlPointEditor::readManualSigmas(ControlPoint& point) const
{
    if (point.automaticWeight || point.use != ControlPointUse::Weighted)
        return true;
    const QString source = m_precisionSource->text().trimmed();
    point.precisionSource = source.isEmpty() ? ManualSource : ToUtf8StdString(source);
    return (!point.horizontal || ReadSigma(m_sigmaH, point.horizontalSigma)) &&
           (!point.vertical || ReadSigma(m_sigmaV, point.verticalSigma));
}

} // namespace DuVazuVa
