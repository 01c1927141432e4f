#include "coordinates/ParameterJobs.h"

#include "coordinates/ParameterPanel.h"
#include "coordinates/PointTables.h"
#include "coordinates/T47Transformer.h"
#include "text/AngleText.h"

#include <QComboBox>
#include <QFileInfo>
#include <QLineEdit>

namespace RoVuzizUi {

using namespace JqDomain;
using namespace JqAlgorithm;

ParameterJobs::ParameterJobs(const ParameterPanel& panel, const Fields& fields)
    : m_panel(panel),
      m_set(m_kept.add(fields.file, "转换参数",
                       [this] { return m_panel.lastAdopted().set.IsUsable() ? "有" : ""; })),
      m_meridian(m_kept.add(fields.meridian, "中央子午线 %1")),
      m_height(m_kept.add(fields.height, "投影面高 %1 m")),
      m_model(m_kept.add(fields.model, "转换模型 %1"))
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
    double meridian = 0;
    if (const auto text = m_panel.centralMeridianText();
        side == ParameterPanel::Source && JqShared::IsValidCentralMeridianText(text))
        JqShared::ReadCentralMeridian(text, meridian); // the target's own frame may have none
    return JobData::OfFile(
        file.isEmpty() ? "录入的点" : file,
        PlaceOfPoints(points, notation.kind, meridian, m_panel.projectionHeight()));
}

void ParameterJobs::showData(const JobData& present, Purpose purpose)
{
    m_purpose = purpose;
    m_kept.showData(present);
    refresh();
}

void ParameterJobs::noteResult(const JobData& present, Purpose purpose, const JobData& results)
{
    m_purpose = purpose;
    m_kept.correctData(present);
    refresh();
    m_kept.noteResult();
    if (!usedValues().contains(m_set) || m_set->isTakenOver(present))
        return;
    // The plane came with the set, unless that was fitted despite another job's.
    for (KeptValue* value : {m_meridian, m_height})
        if (!value->hasServed() || !value->isTakenOver(present))
            value->serve(present);
    m_set->serve(results);
    emit served();
}

/// A fit and the plain projection do, and so does a set without a meridian. Any other brings its
/// own.
bool ParameterJobs::takesShownPlane() const
{
    const bool isPlain = m_panel.method() == T47CalculationMethod::Standard2000;
    return m_purpose != Conversion ||
           ((isPlain || !HasCentralMeridian(m_panel.lastAdopted().set)) &&
            NeedsProjection(m_panel.parameters().set, m_panel.kind(ParameterPanel::Source),
                            m_panel.kind(ParameterPanel::Target)));
}

QList<KeptValue*> ParameterJobs::usedValues() const
{
    const auto& set = m_panel.lastAdopted().set;
    const bool isPlain = m_panel.method() == T47CalculationMethod::Standard2000;
    const bool hasOwnSet = set.IsUsable() && set.model != ConversionModel::Cgcs2000 &&
                           !m_set->isFree() && !m_set->isTakenOver(m_kept.data());
    QList<KeptValue*> used;
    if (m_purpose == Conversion && !isPlain)
        used << m_set;
    // Who projects for one client after the other keeps the model for all. It is in doubt only for
    // data that have a set of their own.
    if (m_purpose == Conversion && isPlain && hasOwnSet)
        used << m_model;
    if (takesShownPlane())
        used << m_meridian << m_height;
    return used;
}

QString ParameterJobs::planeNote() const
{
    return takesShownPlane()
               ? QString("（%1，%2）").arg(m_meridian->description(), m_height->description())
               : "";
}

void ParameterJobs::refresh()
{
    m_kept.setUsed(usedValues());
}

void ParameterJobs::adoptFit(const JobData& source, const JobData& target)
{
    m_kept.renew(m_set);
    if (!source.isKnown())
        return;
    m_set->haveServed(source);
    m_set->serve(target);
}

void ParameterJobs::adoptFile(const QString& path)
{
    m_kept.renew(m_set);
    for (KeptValue* value : {m_meridian, m_height, m_model})
        value->belongTo({.name = QFileInfo(path).fileName()});
}

void ParameterJobs::adoptFile(const QString& path, const QVariantList& jobs)
{
    adoptFile(path);
    if (jobs.size() != 3)
        return;
    m_set->haveServed(JobData::Restored(jobs[0]));
    for (const auto& [value, job] : {std::pair{m_meridian, jobs[1]}, {m_height, jobs[2]}})
        if (const JobData served = JobData::Restored(job); served.isKnown())
            value->haveServed(served);
}

QVariantList ParameterJobs::stored() const
{
    const auto served = [](const KeptValue* value) {
        return value->hasServed() ? value->job().stored() : QVariant(); // else it's still anybody's
    };
    return {served(m_set), served(m_meridian), served(m_height)};
}

} // namespace RoVuzizUi
