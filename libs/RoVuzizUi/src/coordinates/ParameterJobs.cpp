#include "coordinates/ParameterJobs.h"

#include "coordinates/ParameterPanel.h"
#include "coordinates/PointTables.h"
#include "coordinates/T47Transformer.h"
#include "text/AngleText.h"

#include <QComboBox>
#include <QLineEdit>

namespace RoVuzizUi {

using namespace JqDomain;
using namespace JqAlgorithm;

ParameterJobs::ParameterJobs(const ParameterPanel& panel, const Fields& fields)
    : m_panel(panel), m_set(m_kept.add(fields.file, "转换参数 %1", [this] { return m_setName; })),
      m_meridian(m_kept.add(fields.meridian, "中央子午线 %1")),
      m_height(m_kept.add(fields.height, "投影面高 %1 m"))
{
    connect(&m_kept, &KeptValues::takenOver, this, &ParameterJobs::takenOver);
    connect(&m_kept, &KeptValues::served, this, &ParameterJobs::served);
}

JobData ParameterJobs::dataOf(const QString& file, const TextRows& rows, int firstColumn,
                              ParameterPanel::Side side) const
{
    PointNotation notation = m_panel.notation(side);
    notation.heightOptional = true;
    std::vector<UCoordinatePoint> points;
    for (const TextRow& row : rows)
        if (const auto read = ReadPoint(row, firstColumn, notation))
            points.push_back(read.point);
    // The target's own frame may have none.
    const double meridian = side == ParameterPanel::Source ? shownMeridian() : 0;
    return JobData::OfFile(
        file.isEmpty() ? "录入的点" : file,
        PlaceOfPoints(points, notation.kind, meridian, m_panel.projectionHeight()));
}

double ParameterJobs::shownMeridian() const
{
    double meridian = 0;
    if (const auto text = m_panel.centralMeridianText(); JqShared::IsValidCentralMeridianText(text))
        JqShared::ReadCentralMeridian(text, meridian);
    return meridian;
}

/// That of the zone in which they lie, as far as they are latitudes and tell it.
bool ParameterJobs::haveOrdinaryMeridian(const JobData& present) const
{
    if (!present.isKnown() || !present.places[0].degrees || present.places[0].metres)
        return false;
    const auto& degrees = *present.places[0].degrees;
    return shownMeridian() == NearestThreeDegreeCentralMeridian((degrees.minX + degrees.maxX) / 2);
}

void ParameterJobs::showData(const JobData& present, Purpose purpose)
{
    if (m_purpose == Deformation)
        m_kept.serveData();
    m_purpose = purpose;
    m_kept.showData(present);
    if (haveOrdinaryMeridian(present))
        confirmMeridian();
    refresh();
}

void ParameterJobs::noteResult(const JobData& present, Purpose purpose, const JobData& results)
{
    showData(present, purpose);
    m_kept.noteResult();
    if (!usedValues().contains(m_set) || m_set->isTakenOver(present))
        return;
    // The fields came with the set, unless that was fitted despite another job's.
    for (KeptValue* value : valuesOfSet())
        if (!value->isTakenOver(present))
            value->serve(present);
    m_set->serve(results);
    emit served();
}

/// A fit and the plain projection do, and so does a set without a meridian. Any other brings its
/// own.
bool ParameterJobs::takesShownPlane() const
{
    return m_purpose == Fit ||
           ((isPlain() || !HasCentralMeridian(m_panel.lastAdopted().set)) &&
            NeedsProjection(m_panel.parameters().set, m_panel.kind(ParameterPanel::Source),
                            m_panel.kind(ParameterPanel::Target)));
}

QList<KeptValue*> ParameterJobs::usedValues() const
{
    const auto& places = m_kept.data().places;
    if (m_purpose == Deformation) // latitudes lie on no plane yet
        return places.empty() || places[0].metres ? QList{m_meridian, m_height} : QList{m_meridian};
    QList<KeptValue*> used;
    if (m_purpose == Conversion && !isPlain())
        used << m_set;
    if (takesShownPlane())
        used << m_meridian << m_height;
    return used;
}

bool ParameterJobs::isPlain() const
{
    return m_panel.method() == T47CalculationMethod::Standard2000;
}

QString ParameterJobs::madeWith() const
{
    const QString values = m_kept.madeWith();
    if (m_purpose == Fit && m_panel.method() == T47CalculationMethod::FourParameter)
        return values.chopped(1) + "，高程拟合 " + m_panel.heightFitName() + "）";
    if (m_purpose != Conversion || !isPlain())
        return values;
    return "（标准2000" + (values.isEmpty() ? "）" : "，" + values.sliced(1));
}

void ParameterJobs::refresh()
{
    m_kept.setUsed(usedValues());
}

void ParameterJobs::nameSet(const QString& file)
{
    m_setName = file.section('/', -2);
    refresh();
}

void ParameterJobs::adoptFit(const QString& file, const JobData& source, const JobData& target)
{
    nameSet(file.isEmpty() ? "录入的控制点" : file);
    m_set->belongTo({});
    for (const JobData& side : {source, target}) {
        JobData ground = side;
        for (auto& place : ground.places)
            place = place.Widened();
        m_set->serve(ground);
    }
}

void ParameterJobs::adoptFile(const QString& file, const QVariantList& jobs)
{
    nameSet(file);
    for (qsizetype i = 0; KeptValue * value : valuesOfSet())
        value->belongTo(JobData::Restored(jobs.value(i++)));
}

QVariantList ParameterJobs::stored() const
{
    QVariantList jobs;
    for (const KeptValue* value : valuesOfSet())
        jobs << value->job().stored();
    return jobs;
}

} // namespace RoVuzizUi
