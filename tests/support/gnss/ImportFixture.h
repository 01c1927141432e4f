#pragma once

#include "gnss/GnssProcessingService.h"
#include "gnss/RawFileMaker.h"
#include "gnss/ScriptedCacheWorker.h"
#include "gnss/TaskProject.h"
#include "gnss/baselines/TaskRebuild.h"
#include "gnss/baselines/TaskSignatures.h"
#include "gnss/store/ProjectCaches.h"
#include "gnss/store/ProjectFile.h"

#include <QDir>
#include <QJsonArray>
#include <gmock/gmock.h>

/// An empty project, and source files for which the worker has a cache ready.
class ImportFixture : public testing::Test {
protected:
    using Service = JqService::GnssProcessingService;

    ImportFixture()
    {
        QDir().mkpath(folder.path("job"));
        JqIO::Gnss::AttachWorkingCache(project, folder.utf8Path("job/网.vezevo"));
    }

    static QByteArray Line(const QByteArray& content, const QByteArray& label)
    {
        return content.leftJustified(60) + label + "\n";
    }

    std::string source(const QString& name, const QByteArray& bytes,
                       const std::string& idSuffix = "-rinex1", const QJsonObject& metadata = {})
    {
        const std::string path = folder.write(name, bytes).toStdString();
        worker.offer(path, idSuffix, metadata);
        return path;
    }

    /// Two epochs of 2024-04-28.
    std::string rinex(const QString& name, const QByteArray& station,
                      const QByteArray& height = "0.0", const QByteArray& from = "00 00",
                      const QByteArray& to = "01 00")
    {
        return source(
            name,
            Line("     3.04           O                   M", "RINEX VERSION / TYPE") +
                Line(station, "MARKER NAME") +
                Line(" -2248562.1597  5050353.2992  3170398.7353", "APPROX POSITION XYZ") +
                Line(height.rightJustified(14) + "        0.0000        0.0000",
                     "ANTENNA: DELTA H/E/N") +
                Line("", "END OF HEADER") + "> 2024 04 28 " + from +
                "  0.0000000  0  1\nG05  21000000.123\n" + "> 2024 04 28 " + to +
                "  0.0000000  0  1\nG05  21000000.123\n",
            "-rinex1", {{"satelliteCounts", QJsonObject{{"GPS", 9}}}});
    }

    std::string navigation(const QString& name, const QByteArray& comment = {})
    {
        return source(name,
                      Line("     3.04           N                   M", "RINEX VERSION / TYPE") +
                          Line(name.toUtf8() + comment, "COMMENT") + Line("", "END OF HEADER"));
    }

    std::string import(const std::vector<std::string>& paths, const std::string& mode = "自动")
    {
        return Service::Import(project, paths, {}, {}, {}, {}, mode);
    }

    /// Stations A and B with a navigation file, and a current result between them.
    void importSolvedPair()
    {
        navigation("raw/day.24p");
        ASSERT_EQ(import({rinex("raw/a.24o", "A"), rinex("raw/b.24o", "B")}), "");
        solve();
    }

    void solve()
    {
        ASSERT_EQ(project.tasks.size(), 1u);
        JqTest::Solve(project.tasks[0]);
        project.tasks[0].inputSignature =
            JqService::Gnss::TaskInputSignature(project, project.tasks[0]);
        JqService::Gnss::RebuildBaselineTasks(project);
    }

    void saveAndOpen()
    {
        ASSERT_EQ(JqIO::Gnss::WriteProject(project.projectFilePath, project), "");
        auto opened = JqIO::Gnss::ProjectFromJson(project.projectFilePath);
        ASSERT_TRUE(opened.success) << opened.message;
        project = std::move(opened.project);
    }

    std::string verify() { return Service::EnsureCache(project, {}, {}, true); }

    JqTest::TempFolder folder;
    JqTest::ScriptedCacheWorker worker;
    JqDomain::Gnss::Project project;
};
