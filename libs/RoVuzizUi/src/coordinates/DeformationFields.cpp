#include "coordinates/DeformationFields.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/PointTable.h"
#include "forms/CentralMeridianEdit.h"
#include "text/AngleText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QCheckBox>

namespace RoVuzizUi {

using namespace JqDomain;
using JqAlgorithm::DeformationCalculator;

namespace {

std::optional<double> Meridian(const std::string& text)
{
    return JqShared::IsValidCentralMeridianText(text) ? JqAlgorithm::ReadAngleCell(text)
                                                      : std::nullopt;
}

std::string Shown(std::optional<double> term)
{
    return term ? JqShared::FormatFixedNumber(*term, 2) : "";
}

} // namespace

DeformationFields::DeformationFields(const CoordinateContext& context, bool onlyPlaneRows,
                                     QObject* parent)
    : QObject(parent), m_context(context), m_onlyPlaneRows(onlyPlaneRows),
      m_centralMeridian(MakeCentralMeridianEdit()), m_projectionHeight(MakeProjectionHeightEdit()),
      m_keptMeridian(m_kept.add(m_centralMeridian, "评定用的中央子午线 %1")),
      m_keptHeight(m_kept.add(m_projectionHeight, "评定用的投影面高 %1 m")),
      m_reversePoint(new QCheckBox("T47反算")), m_reverseHeight(new QCheckBox("高程异常"))
{
    m_reversePoint->setToolTip("勾选后使用T47参数反算XYZ全部坐标");
    m_reverseHeight->setToolTip("勾选后使用T47参数反算Z（用于施工坐标高程转椭球高）");
    for (const auto* edit : {m_centralMeridian, m_projectionHeight})
        connect(edit, &QLineEdit::textChanged, this, &DeformationFields::noteChange);
    for (const auto* box : {m_reversePoint, m_reverseHeight})
        connect(box, &QCheckBox::toggled, this, &DeformationFields::noteChange);
    connect(&context.panel, &ParameterPanel::conversionChanged, this,
            &DeformationFields::noteChange);
    connect(&m_kept, &KeptValues::takenOver, &context.log, &LogPane::appendWarning);
    m_known = settings();
}

void DeformationFields::setCentralMeridian(const QString& text)
{
    m_centralMeridian->setText(text);
    m_keptMeridian->serve(m_kept.data());
}

void DeformationFields::setProjectionHeight(const QString& text)
{
    m_projectionHeight->setText(text);
    m_keptHeight->serve(m_kept.data());
}

void DeformationFields::showData(const JobData& present)
{
    m_kept.serveData();
    m_kept.showData(present);
    showPanelsData();
}

void DeformationFields::showPanelsData()
{
    const bool needsPanel = settings().sourceKind == CoordinateKind::Plane ||
                            !Meridian(ToUtf8StdString(m_centralMeridian->text()));
    m_context.panel.jobs().showData(needsPanel ? m_kept.data() : JobData(),
                                    ParameterJobs::Deformation);
}

void DeformationFields::nameTakenOver()
{
    showPanelsData();
    m_context.panel.jobs().nameTakenOver();
    m_kept.nameTakenOver();
}

DeformationSettings DeformationFields::settings() const
{
    const auto& panel = m_context.panel;
    const auto panelMeridian = Meridian(panel.centralMeridianText());
    const auto ownMeridian = Meridian(ToUtf8StdString(m_centralMeridian->text()));
    DeformationSettings settings{
        .sourceKind = m_onlyPlaneRows ? CoordinateKind::Plane : panel.kind(ParameterPanel::Source),
        .centralMeridian = ownMeridian ? ownMeridian : panelMeridian,
        .projectionHeight =
            JqAlgorithm::ReadNumberCell(ToUtf8StdString(m_projectionHeight->text())).value_or(0)};
    if (settings.sourceKind != CoordinateKind::Plane)
        return settings;
    settings.sourceMeridian = panelMeridian;
    settings.sourceHeight = panel.projectionHeight();
    if (m_reversePoint->isChecked() || m_reverseHeight->isChecked()) {
        settings.reversal =
            m_reversePoint->isChecked() ? SiteReversal::Point : SiteReversal::Height;
        settings.siteParameters = panel.planeParameters().set;
    }
    return settings;
}

void DeformationFields::noteChange()
{
    auto now = settings();
    if (now == m_known)
        return;
    m_known = std::move(now);
    emit changed();
}

void ShowDeformation(PointTable& table, int row, int firstColumn,
                     const DeformationCalculator::Terms& terms)
{
    table.setTexts(row, firstColumn,
                   {Shown(terms.ellipsoid), Shown(terms.height), Shown(terms.Total())});
    if (const int total = firstColumn + 2; table.item(row, total))
        table.setCellData(row, total, Qt::BackgroundRole,
                          terms.IsOverLimit() ? QVariant(QBrush(OverLimitColor)) : QVariant());
}

} // namespace RoVuzizUi
