#pragma once

#include "Measure.h"
#include "cache/CacheConversion.h"
#include "gnss/document/ObservationFileJson.h"
#include "gnss/document/ProcessingSettingsJson.h"
#include "simulator/SimulatedSky.h"

#include <QJsonArray>

/// Simulated files in the worker's caches, and the request that solves with them.
struct CachedJob {
    using ObservationFile = JqDomain::Gnss::ObservationFile;

    void convert(const std::string& base, const std::string& rover, const std::string& navigation)
    {
        const auto job = [](const char* id, const std::string& path, const char* kind) {
            return QJsonObject{
                {"id", id}, {"path", QString::fromStdString(path)}, {"requiredKind", kind}};
        };
        const QJsonArray jobs{job("base-rinex1", base, "observations"),
                              job("rover-rinex1", rover, "observations"),
                              job("nav-rinex1", navigation, "navigation")};
        Gorvath::Exchange exchange(folder());
        assets = Gorvath::ConvertToCaches({{"files", jobs}}, exchange)["assetFiles"].toObject();
    }

    QString folder() const { return QString::fromStdString(scratch / "."); }

    /// A station at its receiver's mark.
    static ObservationFile station(const char* id, const GnssSimulator::Receiver& receiver)
    {
        const auto& mark = receiver.mark.position;
        return {.id = id,
                .station = id,
                .cacheId = std::string(id) + "-rinex1",
                .hasPosition = true,
                .hasAntennaDelta = true,
                .position = {mark.x, mark.y, mark.z},
                .antennaDelta = {0, 0, receiver.antennaHeight}};
    }

    QJsonObject request(ObservationFile base, ObservationFile rover,
                        const GnssSimulator::Scenario& scenario,
                        const JqDomain::Gnss::ProcessingSettings& settings = {}) const
    {
        const double start = double(GnssSimulator::StampOf(scenario.start).seconds);
        const double end = start + scenario.duration;
        base.startGps = rover.startGps = start;
        base.endGps = rover.endGps = end;
        return {{"base", JqIO::Gnss::ObservationFileToJson(base)},
                {"rover", JqIO::Gnss::ObservationFileToJson(rover)},
                {"navigation", QJsonArray{"nav-rinex1"}},
                {"pendingAssets", assets},
                {"settings", JqIO::Gnss::ProcessingSettingsToJson(settings)},
                {"startGps", start},
                {"endGps", end}};
    }

    JqBenchmark::Scratch scratch;
    QJsonObject assets;
};
