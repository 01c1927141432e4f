#include "gnss/baselines/TaskSolution.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/LocalFrame.h"
#include "gnss/baselines/SolutionAcceptance.h"
#include "gnss/baselines/StationCoordinate.h"
#include "gnss/document/LenientJson.h"

namespace JqService::Gnss {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using JqIO::Gnss::FiniteNumbers;
using JqIO::Gnss::MemberReader;

namespace {

/// Twice the earth's diameter: only rubbish is longer.
constexpr double LongestBaseline = 2.6e7;

void ReadVector(const QJsonObject& result, Baseline& solution)
{
    const QJsonArray delta = result[u"delta"].toArray();
    const QJsonArray covariance = result[u"covariance"].toArray();
    Require(delta.size() == 3 && covariance.size() == 6, "解算结果结构不完整");
    solution.delta = FiniteNumbers<3>(delta, "解算向量无效");
    Require(Length(solution.delta) < LongestBaseline, "解算向量无效");
    solution.covariance = FiniteNumbers<6>(covariance, "解算协方差无效");
    Require(IsUsableCovariance(solution.covariance), "解算协方差非正定，未写入平差观测");
}

void ReadStatistics(const QJsonObject& result, Baseline& solution)
{
    solution.source = result[u"engine"].toString("RTKLIB demo5 b34L").toStdString();
    solution.frequencyMode = result[u"frequencyMode"].toString("多频增强AR").toStdString();
    solution.hasRatio = result[u"hasRatio"].toBool(true);
    const MemberReader member(result);
    member("status", solution.solutionStatus);
    member("ratio", solution.ratio);
    member("hasRatioDiagnostics", solution.hasRatioDiagnostics);
    member("ratioThreshold", solution.ratioThreshold);
    member("previousRatio1", solution.previousRatio1);
    member("previousRatio2", solution.previousRatio2);
    member("hasRms", solution.hasRms);
    member("rms", solution.rms);
    member("satellites", solution.satellites);
    member("solutionEpochs", solution.solutionEpochs);
    member("fixedEpochs", solution.fixedEpochs);
    member("qualifiedEpochs", solution.qualifiedEpochs);
    member("expectedEpochs", solution.expectedEpochs);
    member("processingAttempts", solution.processingAttempts);
    member("excludedSatellites", solution.excludedSatellites);
    member("observationUsageSignature", solution.observationUsageSignature);
    member("processingModelSignature", solution.processingModelSignature);
    member("observationUsageEpochs", solution.observationUsageEpochs);
    member("observationUsageSignals", solution.observationUsageSignals);
    member("ppkBaseWarning", solution.ppkBaseWarning);
}

void ReadSegmentConsistency(const QJsonObject& segments, Baseline& solution)
{
    const MemberReader member(segments);
    member("performed", solution.hasSegmentConsistency);
    member("conflicting", solution.segmentConsistencyConflict);
    member("fixedSegments", solution.segmentFixedCount);
    member("maximumDifferenceMeters", solution.segmentMaximumDifferenceMeters);
    // A project that held other values could not be opened again.
    Require(solution.segmentFixedCount >= 0 && solution.segmentFixedCount <= 2 &&
                solution.segmentMaximumDifferenceMeters >= 0,
            "分段复核数据无效");
}

Triple RecordPointGeodetic(const QJsonObject& result, const Triple& delta, const Project& project)
{
    const QJsonArray reference = result[u"reference"].toArray();
    Require(reference.size() == 3, "PPK 测点缺少解算基准坐标");
    const Triple point = FiniteNumbers<3>(reference, "PPK 解算基准坐标无效") + delta;
    const Triple geodetic = ToGeodetic(point, project.sourceEllipsoid);
    Require(IsPlausibleGeocentric(point) && IsNearEarthSurface(geodetic), "PPK 测点坐标无效");
    return geodetic;
}

std::string UtcWithoutZone(double gpsSeconds)
{
    std::string text = GpsSecondsToUtcText(gpsSeconds);
    if (text.ends_with('Z'))
        text.pop_back();
    return text;
}

void DescribeTask(const TaskInputs& inputs, Baseline& solution)
{
    solution.id = inputs.task.id;
    solution.from = inputs.task.from;
    solution.to = inputs.task.to;
    solution.observationStart = UtcWithoutZone(inputs.startGps);
    solution.observationEnd = UtcWithoutZone(inputs.endGps);
    if (inputs.kind == TaskKind::Static) {
        solution.observationMode = "Static";
        return;
    }
    solution.observationMode = inputs.kind == TaskKind::Kinematic ? "Kinematic" : "PpkPoint";
    solution.ppkBaseCoordinateSource = inputs.baseCoordinateSource;
    solution.ppkBaseGeodetic = ToGeodetic(inputs.base.position, inputs.project.sourceEllipsoid);
}

} // namespace

void ReadTaskSolution(const QJsonObject& result, const TaskInputs& inputs,
                      BaselineProcessingResult& outcome)
{
    Baseline solution;
    ReadVector(result, solution);
    ReadStatistics(result, solution);
    ReadSegmentConsistency(result[u"segmentConsistency"].toObject(), solution);
    DescribeTask(inputs, solution);
    if (inputs.kind == TaskKind::RecordPoint) {
        const Triple geodetic = RecordPointGeodetic(result, solution.delta, inputs.project);
        outcome.pointLatitude = geodetic[0];
        outcome.pointLongitude = geodetic[1];
        outcome.pointHeight = geodetic[2];
        outcome.hasPointCoordinate = true;
    }
    outcome.solution = std::move(solution);
    outcome.configuration = result[u"configuration"].toString().toStdString();
}

} // namespace JqService::Gnss
