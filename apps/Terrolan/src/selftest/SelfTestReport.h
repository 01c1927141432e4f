#pragma once

#include <QStringList>

#include <optional>

// How the program is asked for a self-test, and how it answers.
namespace Terrolan {

/// The sample paths after "--pointcloud-layer-test"; nothing without that option.
std::optional<QStringList> SelfTestSamples(const QStringList& arguments);

/// Before the run, so that a crash doesn't leave an earlier run's "PASS".
void RemoveSelfTestReport();

/// Writes "PASS" or the error into the file that TERROLAN_TEST_REPORT names, if any, and gives the
/// exit code.
int ReportSelfTest(bool passed, const QString& error);

} // namespace Terrolan
