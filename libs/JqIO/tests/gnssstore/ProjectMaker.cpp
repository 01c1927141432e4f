#include "ProjectMaker.h"

#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProcessingDirectory.h"
#include "gnss/store/ProjectCaches.h"
#include "gnss/store/ProjectFile.h"
#include "text/Utf8.h"

#include <QDirIterator>

#include <gtest/gtest.h>

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

Project NetworkProject()
{
    Project project;
    project.name = "南山控制网";
    project.frame = "ITRF 2014";
    project.epoch = "2020.5";
    project.qualityStandard = "CJJT73_2019";
    project.qualityGrade = "四等";
    project.hasReference = true;
    project.referencePoint = "A";
    project.referenceCoordinate = {-2267749.123456789, 5009154.3, 3221290.7};
    project.residualLimit = 2.5;
    project.baselineCheckFixedError = 0.005;
    project.baselineCheckProportionalErrorPpm = 2;
    project.configuredNetworkReferenceFactor = 4.25;
    project.importedBaselines = {{.id = "A-B#2",
                                  .from = "A",
                                  .to = "B",
                                  .delta = {0.1 + 0.2, -2, 1e3 / 3},
                                  .covariance = {1e-6, 2e-7, 3e-7, 4e-6, 5e-7, 6e-6},
                                  .enabled = false,
                                  .source = "手工输入",
                                  .sourceLine = 12,
                                  .observationStart = "08:00",
                                  .observationEnd = "09:00",
                                  .observationMode = "Static",
                                  .solutionStatus = "Fixed",
                                  .frequencyMode = "L1",
                                  .hasRatio = true,
                                  .ratio = 99.5,
                                  .hasRms = true,
                                  .rms = 0.004,
                                  .hasSegmentConsistency = true,
                                  .segmentConsistencyConflict = true,
                                  .segmentFixedCount = 2,
                                  .segmentMaximumDifferenceMeters = 0.03},
                                 {.id = "B-C#2"}};
    project.controls = {{.id = "A",
                         .coordinate = {1, 2, 3},
                         .use = ControlPointUse::Check,
                         .horizontalSigma = 0.01,
                         .verticalSigma = 0.02,
                         .vertical = false,
                         .source = "已知点",
                         .precisionSource = "估计",
                         .originalFields = {"A", "1", "2", "3", " 4.5", "5", "6"},
                         .automaticWeight = true,
                         .target = {7, 8, 9},
                         .hasTarget = true,
                         .targetVertical = true,
                         .hasGeodeticInput = true,
                         .geodeticInput = {30.5, 114.25, 40}},
                        {.id = "B", .originalFields = {"B", "1", "2", "3"}},
                        {.id = "C",
                         .originalFields = {"C", "1", "2", "3", "7", "8", ""}, // H is unknown
                         .target = {7, 8, 0},
                         .hasTarget = true,
                         .hasTargetHeight = false}};
    project.coordinateParameterRows = {{{"A", "1", "2", "3", "4", "5", "6"}, true, false}};
    project.history = {"新建工程", "导入基线"};
    project.approximateStations = {{"P1", {30, 114, 25}, "PPK固定解"}};
    project.projection = {.configured = true,
                          .centralMeridian = 114,
                          .projectionHeight = 250,
                          .falseEasting = 400000,
                          .falseNorthing = 1000,
                          .hasHeightAnomaly = true,
                          .heightAnomaly = -14.5,
                          .ellipsoid = {"西安80", 6378140, 298.257},
                          .zoneWidth = 6,
                          .averageLatitude = 30.5,
                          .scaleFactor = 0.9996,
                          .includeZone = true,
                          .northPositive = false,
                          .eastPositive = false,
                          .heightFittingConfigured = true,
                          .forward = {1, 2, 3e-5, 1.00001, 2, 5, 6, 7, 8, 9, 10},
                          .inverse = {-1, -2, -3e-5, 0.99999, 1, -5, -6, -7, -8, -9, -10},
                          .sevenForward = {1, 2, 3, 4e-6, 5e-6, 6e-6, 7e-6},
                          .sevenInverse = {-1, -2, -3, -4e-6, -5e-6, -6e-6, -7e-6}};
    project.projectionPlanes = {true,      true, 150, 4, 2, {{"A", "C", "B", "D", 180, 320, 1}},
                                {"B", "A"}};
    project.sourceEllipsoid = {"WGS84", 6378137, 298.257223563};
    project.deletedTasks = {{"f1", "f2", 10, 20}};
    return project;
}

void WriteAsset(const std::string& cachePath, const std::string& asset, const QByteArray& payload)
{
    CacheDatabase cache(cachePath, CacheDatabase::Scratch());
    cache.WriteBlock(asset, "observations", {.data = payload});
    cache.WriteBlock(asset, "navigation", {.data = "orbits"});
    cache.WriteAssetMetadata(asset, {{"codec", "test"}});
}

void ImportObservation(Project& project, const JqTest::TempFolder& field,
                       const std::string& station, const QByteArray& payload)
{
    const QString name = ToQString(station);
    const std::string asset = "asset" + station;
    WriteAsset(project.independentCaches[asset] = field.utf8Path(name + ".jqcache"), asset,
               payload);
    std::erase_if(project.files, [&](const auto& file) { return file.id == station; });
    project.files.push_back({.id = station,
                             .path = field.write(name + "/day.24o", name.toUtf8()).toStdString(),
                             .station = station,
                             .cacheId = asset,
                             .startGps = 100,
                             .endGps = 200});
}

void RunTask(Project& project, const std::string& taskId, const Files& outputs, bool succeeds)
{
    auto task = std::ranges::find(project.tasks, taskId, &BaselineTask::id);
    if (task == project.tasks.end())
        task = project.tasks.insert(task, {.id = taskId, .startGps = 100, .endGps = 200});
    const auto directory = AcquireProcessingDirectory(project, taskId);
    for (const auto& [name, bytes] : outputs)
        JqTest::WriteBytes(ToQString(*directory) + '/' + name, bytes);
    task->lastAttemptDirectoryHandle = directory;
    task->lastAttemptDirectory = *directory;
    if (succeeds) {
        task->hasResult = true;
        task->result.id = taskId;
        task->outputDirectoryHandle = directory;
        task->outputDirectory = *directory;
    }
}

Project Open(const std::string& path)
{
    auto read = ProjectFromJson(path);
    EXPECT_TRUE(read.success) << read.message;
    return std::move(read.project);
}

Project SaveAndOpen(const std::string& path, const Project& project)
{
    Project saved = project;
    EXPECT_EQ(SaveProject(path, saved), "");
    Project opened = Open(path);
    saved.workspaceHandle = opened.workspaceHandle;
    saved.workingCachePath = opened.workingCachePath;
    EXPECT_TRUE(saved == opened) << "a save gives what opening gives";
    return opened;
}

QByteArray AssetBytes(const Project& project, const std::string& asset, const std::string& kind)
{
    QByteArray bytes;
    CacheDatabase(ResolveObservationCache(project, asset), false)
        .ReadBlocks(asset, kind, -WholeSpan, WholeSpan,
                    [&](const CacheBlock& block) { bytes += block.data; });
    return bytes;
}

Files StoredFiles(const QString& folder)
{
    Files files;
    QDirIterator entries(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (entries.hasNext()) {
        const QString path = entries.next();
        if (const QString name = QDir(folder).relativeFilePath(path); !name.startsWith("temp/"))
            files[name] = JqTest::ReadBytes(path);
    }
    return files;
}
