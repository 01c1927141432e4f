#pragma once

#include "vector/KmlRecords.h"

#include <QString>

#include <optional>

namespace DeVozService {

struct KmlCrsRecommendation {
    QString code; // "EPSG:4548"
    QString name;
    QString note;
};

/// The CGCS2000 3° zone of the middle of these geographic features, or the neighbouring one that
/// the map keeps to. Its eastings begin with the zone's number when those of the map do; `mapEast`
/// is its middle. If the map's layers declare UTM it is theirs, whose eastings look like those of a
/// 3° zone. Nothing outside China.
std::optional<KmlCrsRecommendation>
RecommendKmlTargetCrs(const JqDomain::KmlImportResult& geographic, double mapEast,
                      const std::string& mapSystem = {});

} // namespace DeVozService
