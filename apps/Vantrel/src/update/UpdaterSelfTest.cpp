#include "update/UpdaterSelfTest.h"

#include "files/Sha256Digest.h"
#include "files/TextFile.h"
#include "update/ModeExit.h"
#include "update/UpdateTransaction.h"

#include <QDir>
#include <QTemporaryDir>

namespace Vantrel {
namespace {

enum SelfTestExitCode {
    RulesWrong = 60,
    NoTemporaryFolder = 61,
    PlanWrong = 62,
    SampleNotInstalled = 63,
    InstalledTreeWrong = 64,
    RollbackFailed = 65,
    RestoredTreeWrong = 66,
};

void Expect(bool holds, SelfTestExitCode code)
{
    if (!holds)
        throw ModeExit{code};
}

std::optional<UpdateManifest> ParseSample(const QByteArray& versions)
{
    try {
        return ParseUpdateManifest(
            R"({"schemaVersion": 1, "fileBaseUrl": "https://sample.invalid/files/", "files": [],)" +
            versions + "}");
    } catch (const UpdateError&) {
        return std::nullopt;
    }
}

bool RulesHold()
{
    const auto labelled = ParseSample(R"("version": "2026.8.28.1", "displayVersion": "26.1.0")");
    const auto plain = ParseSample(R"("version": "2026.8.27.1")");
    return IsSafeRelativePath("platforms/qwindows.dll") && !IsSafeRelativePath("../outside.dll") &&
           !IsSafeRelativePath("C:/outside.dll") &&
           CompareUpdateVersions("2026.8.28.1", "2026.8.28.2") < 0 && labelled &&
           labelled->displayVersion == "26.1.0" && VersionLabel(*labelled) == "26.1.0" && plain &&
           plain->displayVersion.isEmpty() && VersionLabel(*plain) == "2026.8.27.1" &&
           !ParseSample(R"("version": "2026.8.28.1", "displayVersion": "V26.1.0")");
}

UpdateFile Entry(const QString& edition, const QString& path, const QByteArray& content)
{
    return {edition, path, content.size(), JqIO::Sha256(content).toHex()};
}

void InstallAndRollBack(const QDir& root, const QString& stagingRoot)
{
    UpdateManifest release;
    release.files = {Entry("Jq", "Jq.exe", "new"), Entry("Suite", "Tobrisk.exe", "new-launcher")};
    UpdateManifest installed;
    installed.files = {Entry("Jq", "obsolete.dll", "original"),
                       Entry("Jq", "retired.dll", "retired")};
    OrExit(NoTemporaryFolder, [&] {
        SaveFileAtomically(root.filePath("Jq/Jq.exe"), "old");
        SaveFileAtomically(root.filePath("Tobrisk.exe"), "old-launcher");
        SaveFileAtomically(root.filePath("Jq/system/user.ini"), "user");
        SaveFileAtomically(root.filePath("Jq/obsolete.dll"), "locally-modified");
        SaveFileAtomically(root.filePath("Jq/retired.dll"), "retired");
        root.mkdir("Updater");
        SaveFileAtomically(StagedFilePath(stagingRoot, release.files[0].sha256), "new");
        SaveFileAtomically(StagedFilePath(stagingRoot, release.files[1].sha256), "new-launcher");
    });
    const auto holds = [&](const QString& path, const QByteArray& content) {
        return JqIO::ReadFileBytes(root.filePath(path)) == content;
    };

    const auto plan =
        OrExit(PlanWrong, [&] { return PlanUpdate(root.path(), release, installed); });
    Expect(plan.changedFiles.size() == 2 && plan.retiredFiles.size() == 1 &&
               plan.retiredFiles[0].path == "retired.dll",
           PlanWrong);

    const QString backupFolder = OrExit(SampleNotInstalled, [&] {
        return InstallUpdateTransaction(root.path(), stagingRoot, plan, "{}");
    });
    Expect(holds("Jq/Jq.exe", "new") && holds("Tobrisk.exe", "new-launcher") &&
               root.exists("Jq/system/user.ini") && root.exists("Jq/obsolete.dll") &&
               !root.exists("Jq/retired.dll"),
           InstalledTreeWrong);

    OrExit(RollbackFailed, [&] { RollbackUpdateTransaction(backupFolder); });
    Expect(holds("Jq/Jq.exe", "old") && holds("Tobrisk.exe", "old-launcher") &&
               root.exists("Jq/retired.dll"),
           RestoredTreeWrong);
}

} // namespace

int RunUpdaterSelfTest()
{
    try {
        Expect(RulesHold(), RulesWrong);
        const QTemporaryDir folder;
        Expect(folder.isValid(), NoTemporaryFolder);
        InstallAndRollBack(folder.filePath("install"), folder.filePath("staging"));
        return 0;
    } catch (const ModeExit& exit) {
        return exit.code;
    }
}

} // namespace Vantrel
