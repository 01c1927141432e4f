#include "forms/JobData.h"

#include <QFileInfo>

namespace RoVuzizUi {

using JqAlgorithm::DataPlace;
using JqDomain::MapExtent;

namespace {

QVariant Stored(const std::optional<MapExtent>& box)
{
    return box ? QVariantList{box->minX, box->maxX, box->minY, box->maxY} : QVariantList();
}

std::optional<MapExtent> RestoredBox(const QVariant& stored)
{
    const QVariantList edges = stored.toList();
    return edges.size() == 4 ? std::optional(MapExtent{edges[0].toDouble(), edges[1].toDouble(),
                                                       edges[2].toDouble(), edges[3].toDouble()})
                             : std::nullopt;
}

} // namespace

JobData JobData::OfFile(const QString& path, const DataPlace& place)
{
    JobData data{.name = QFileInfo(path).fileName()};
    if (place.IsKnown())
        data.places = {place};
    return data;
}

void JobData::add(const JobData& other)
{
    if (name.isEmpty())
        name = other.name;
    for (const DataPlace& place : other.places)
        AddPlace(places, place);
}

QVariant JobData::stored() const
{
    QVariantList boxes;
    for (const auto& [degrees, metres] : places)
        boxes << Stored(degrees) << Stored(metres);
    return QVariantList{name, QVariant(boxes)};
}

JobData JobData::Restored(const QVariant& stored)
{
    const QVariantList parts = stored.toList();
    if (parts.size() != 2)
        return {};
    JobData data{.name = parts[0].toString()};
    const QVariantList boxes = parts[1].toList();
    for (qsizetype i = 0; i + 1 < boxes.size(); i += 2)
        data.places.push_back({RestoredBox(boxes[i]), RestoredBox(boxes[i + 1])});
    return data;
}

} // namespace RoVuzizUi
