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
    InstallFailed = 63,
    InstalledTreeWrong = 64,
    RollbackFailed = 65,
    RestoredTreeWrong = 66,
};

void expect(bool holds, SelfTestExitCode code)
{
    if (!holds)
        throw ModeExit{code};
}

std::optional<UpdateManifest> parseSample(const QByteArray& versions)
{
    try {
        return parseUpdateManifest(
            R"({"schemaVersion": 1, "fileBaseUrl": "https://sample.invalid/files/", "files": [],)" +
            versions + "}");
    } catch (const UpdateError&) {
        return std::nullopt;
    }
}

bool rulesHold()
{
    const auto labelled = parseSample(R"("version": "2026.8.28.1", "displayVersion": "26.1.0")");
    const auto plain = parseSample(R"("version": "2026.8.27.1")");
    return isSafeRelativePath("platforms/qwindows.dll") && !isSafeRelativePath("../outside.dll") &&
           !isSafeRelativePath("C:/outside.dll") &&
           compareUpdateVersions("2026.8.28.1", "2026.8.28.2") < 0 && labelled &&
           labelled->displayVersion == "26.1.0" && versionLabel(*labelled) == "26.1.0" && plain &&
           plain->displayVersion.isEmpty() && versionLabel(*plain) == "2026.8.27.1" &&
           !parseSample(R"("version": "2026.8.28.1", "displayVersion": "V26.1.0")");
}

UpdateFile entry(const QString& edition, const QString& path, const QByteArray& content)
{
    return {edition, path, content.size(), JqIO::Sha256(content).toHex()};
}

void installAndRollBack(const QDir& root, const QString& stagingRoot)
{
    UpdateManifest release;
    release.files = {entry("Jq", "Jq.exe", "new"), entry("Suite", "Tobrisk.exe", "new-launcher")};
    UpdateManifest installed;
    installed.files = {entry("Jq", "obsolete.dll", "original"),
                       entry("Jq", "retired.dll", "retired")};
    orExit(NoTemporaryFolder, [&] {
        saveFileAtomically(root.filePath("Jq/Jq.exe"), "old");
        saveFileAtomically(root.filePath("Tobrisk.exe"), "old-launcher");
        saveFileAtomically(root.filePath("Jq/system/user.ini"), "user");
        saveFileAtomically(root.filePath("Jq/obsolete.dll"), "locally-modified");
        saveFileAtomically(root.filePath("Jq/retired.dll"), "retired");
        root.mkdir("Updater");
        saveFileAtomically(stagedFilePath(stagingRoot, release.files[0].sha256), "new");
        saveFileAtomically(stagedFilePath(stagingRoot, release.files[1].sha256), "new-launcher");
    });
    const auto holds = [&](const QString& path, const QByteArray& content) {
        return JqIO::ReadFileBytes(root.filePath(path)) == content;
    };

    const auto plan =
        orExit(PlanWrong, [&] { return planUpdate(root.path(), release, installed); });
    expect(plan.changedFiles.size() == 2 && plan.retiredFiles.size() == 1 &&
               plan.retiredFiles[0].path == "retired.dll",
           PlanWrong);

    const QString backupFolder = orExit(InstallFailed, [&] {
        return installUpdateTransaction(root.path(), stagingRoot, plan, "{}");
    });
    expect(holds("Jq/Jq.exe", "new") && holds("Tobrisk.exe", "new-launcher") &&
               root.exists("Jq/system/user.ini") && root.exists("Jq/obsolete.dll") &&
               !root.exists("Jq/retired.dll"),
           InstalledTreeWrong);

    orExit(RollbackFailed, [&] { rollbackUpdateTransaction(backupFolder); });
    expect(holds("Jq/Jq.exe", "old") && holds("Tobrisk.exe", "old-launcher") &&
               root.exists("Jq/retired.dll"),
           RestoredTreeWrong);
}

} // namespace

int runUpdaterSelfTest()
{
    try {
        expect(rulesHold(), RulesWrong);
        const QTemporaryDir folder;
        expect(folder.isValid(), NoTemporaryFolder);
        installAndRollBack(folder.filePath("install"), folder.filePath("staging"));
        return 0;
    } catch (const ModeExit& exit) {
        return exit.code;
    }
}

} // namespace Vantrel
