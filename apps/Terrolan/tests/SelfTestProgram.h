#pragma once

#include "TestFiles.h"

#include <QProcess>
#include <gmock/gmock.h>

namespace JqTest {

/// Starts the built Terrolan's self-test from a program folder of its own. The test's folder must
/// name Terrolan in its needs.txt.
class SelfTestProgram : public testing::Test {
protected:
    /// Switches read "JQ_DENSITY_TEST" or "JQ_SPLIT_DENSITY_TEST=planar".
    void start(QProcess& program, const QStringList& switches, const QStringList& samples)
    {
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("TERROLAN_TEST_REPORT", folder.path("report"));
        for (const QString& entry : switches)
            environment.insert(entry.section('=', 0, 0), entry.section('=', 1));
        for (const QString file : {"Terrolan.exe", "LazUnpacker.exe"})
            QFile::copy(ProgramPath("DeVoz/" + file), home.path(file));

        program.setProcessEnvironment(environment);
        program.setProcessChannelMode(QProcess::ForwardedChannels);
        program.start(home.path("Terrolan.exe"), QStringList{"--pointcloud-layer-test"} + samples);
    }

    /// Gives the report, having checked that the exit code says the same.
    std::string selfTest(const QStringList& switches, const QStringList& samples)
    {
        QProcess program;
        start(program, switches, samples);
        EXPECT_TRUE(program.waitForFinished(-1) && program.exitStatus() == QProcess::NormalExit);
        const std::string report = folder.read("report").toStdString();
        EXPECT_EQ(program.exitCode(), report == "PASS\n" ? 0 : 1) << report;
        return report;
    }

    std::string sideFile(const QString& suffix = ".metrics.txt") const
    {
        return folder.read("report" + suffix).toStdString();
    }

    TempFolder folder; // for the samples and the report
    TempFolder home;
};

} // namespace JqTest
