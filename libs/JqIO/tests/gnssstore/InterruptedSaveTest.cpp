#include "ErrorOf.h"
#include "ProjectMaker.h"
#include "files/WriteFailure.h"
#include "gnss/store/PreviousSave.h"
#include "gnss/store/ProcessingDirectory.h"
#include "gnss/store/ProjectCaches.h"
#include "gnss/store/ProjectContainer.h"
#include "gnss/store/ProjectFile.h"
#include "gnss/store/ProjectFolder.h"
#include "gnss/store/ProjectLocks.h"
#include "gnss/store/TemporaryPaths.h"
#include "text/Utf8.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>

#include <gtest/gtest.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <dlfcn.h>
#include <filesystem>
#include <mutex>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

// This test program stands in for the C library's functions that change the disk, so that a save
// can be struck at each of its steps in turn.
namespace {

enum class Mishap { None, Kill, PowerCut, FullDisk, NoLinks, NoRenames };
Mishap mishap = Mishap::None;
int stepsLeft = 0;
std::recursive_mutex oneStep; // a power cut strikes all threads at once
std::atomic<int> pauses = 0;

/// What a power cut takes: all that a program has written to a file since it last flushed it.
struct UnflushedWrites {
    std::filesystem::path folder;
    std::map<ino_t, off_t> sizes; // that would be left

    void Note(int file, bool flushed)
    {
        struct stat status {};
        if (fstat(file, &status) != 0)
            return;
        if (flushed)
            sizes.erase(status.st_ino);
        else
            sizes.emplace(status.st_ino, status.st_size);
    }

    void Lose() const
    {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
            struct stat status {};
            if (!entry.is_regular_file() || ::stat(entry.path().c_str(), &status) != 0)
                continue;
            if (const auto left = sizes.find(status.st_ino); left != sizes.end())
                std::filesystem::resize_file(entry, left->second);
        }
    }
} unflushed;

template <class Result, class... Arguments>
Result DiskStep(const char* function, bool needsSpace, Arguments... arguments)
{
    const std::lock_guard lock(oneStep);
    if ((mishap == Mishap::Kill || mishap == Mishap::PowerCut) && stepsLeft-- <= 0) {
        if (std::exchange(mishap, Mishap::None) == Mishap::PowerCut)
            unflushed.Lose();
        raise(SIGKILL);
    }
    if (mishap == Mishap::FullDisk && needsSpace && stepsLeft-- <= 0) {
        errno = ENOSPC;
        return -1;
    }
    if (mishap == Mishap::NoRenames && std::string_view(function) == "rename" && stepsLeft-- <= 0) {
        errno = EIO;
        return -1;
    }
    if (mishap == Mishap::NoLinks && std::string_view(function) == "link") {
        errno = EPERM;
        return -1;
    }
    return reinterpret_cast<Result (*)(Arguments...)>(dlsym(RTLD_NEXT, function))(arguments...);
}

} // namespace

extern "C" {

ssize_t write(int file, const void* bytes, size_t size)
{
    const std::lock_guard lock(oneStep);
    if (mishap == Mishap::PowerCut)
        unflushed.Note(file, false);
    return DiskStep<ssize_t>("write", true, file, bytes, size);
}

int fsync(int file)
{
    const std::lock_guard lock(oneStep);
    const int result = DiskStep<int>("fsync", false, file);
    unflushed.Note(file, true);
    return result;
}

ssize_t pwrite64(int file, const void* bytes, size_t size, off64_t offset)
{
    const std::lock_guard lock(oneStep);
    if (mishap == Mishap::PowerCut)
        unflushed.Note(file, false);
    return DiskStep<ssize_t>("pwrite64", true, file, bytes, size, offset);
}

int link(const char* from, const char* to) noexcept
{
    return DiskStep<int>("link", true, from, to);
}

int rename(const char* from, const char* to) noexcept
{
    return DiskStep<int>("rename", false, from, to);
}

int unlink(const char* path) noexcept
{
    return DiskStep<int>("unlink", false, path);
}

int nanosleep(const timespec* duration, timespec* left)
{
    ++pauses;
    return reinterpret_cast<decltype(&nanosleep)>(dlsym(RTLD_NEXT, "nanosleep"))(duration, left);
}
}

namespace {

/// A project whose next save replaces, adds and drops caches, and replaces a task's outputs.
struct PendingSave {
    PendingSave()
    {
        project.name = "old";
        ImportObservation(project, field, "A", "old A");
        ImportObservation(project, field, "B", "old B");
        project = SaveAndOpen(path, project);
        RunTask(project, "A-B", {{"solution.pos", "old"}, {"trajectory.pos", "old"}});
        project = SaveAndOpen(path, project);
        before = StoredFiles(disk.path());

        project.name = "new";
        project.files.pop_back();
        ImportObservation(project, field, "A", "new A");
        WriteAsset(project.workingCachePath, project.cachedFiles["/n.24n"] = "orbit", "");
        RunTask(project, "A-B", {{"solution.pos", "new"}});
    }

    /// Puts the old project back for the next try.
    void Reset() const
    {
        for (const auto& file : StoredFiles(disk.path()))
            QFile::remove(disk.path(file.first));
        for (const auto& [name, bytes] : before)
            disk.write(name, bytes);
    }

    void ExpectWhollyNew(const Project& opened) const
    {
        EXPECT_EQ(opened.name, "new");
        EXPECT_EQ(AssetBytes(opened, "assetA", "observations"), "new A");
        EXPECT_EQ(AssetBytes(opened, "orbit", "navigation"), "orbits");
        EXPECT_EQ(
            disk.read("solutions/" + ToQString(opened.tasks.at(0).outputKey) + ".solution.pos"),
            "new");
        // The two caches and the solution: of the old project only its file is left.
        const ProjectFileNames index = ProjectFolder(path).ReadIndex();
        EXPECT_EQ(index.size(), 3u);
        for (const auto& file : StoredFiles(disk.path()))
            EXPECT_TRUE(index.contains(file.first) || file.first.endsWith(".files.json") ||
                        file.first.endsWith(".previous") || file.first == "a.vezevo")
                << file.first.toStdString();
    }

    JqTest::TempFolder field;
    JqTest::TempFolder disk;
    std::string path = disk.utf8Path("a.vezevo");
    Project project;
    Files before;
};

/// False when the save came to its end first. A power cut then comes right after it.
bool StrikeSaveAtStep(const PendingSave& save, int step, Mishap how)
{
    const pid_t child = fork();
    if (child == 0) {
        unflushed.folder = save.disk.path().toStdString();
        // No program flushes what it leaves there.
        for (const auto& file : std::filesystem::recursive_directory_iterator(
                 save.project.tasks.at(0).outputDirectory)) {
            struct stat status {};
            if (::stat(file.path().c_str(), &status) == 0)
                unflushed.sizes[status.st_ino] = 0;
        }
        stepsLeft = step;
        mishap = how;
        const bool saved = WriteProject(save.path, save.project).empty();
        if (std::exchange(mishap, Mishap::None) == Mishap::PowerCut)
            unflushed.Lose();
        _exit(saved ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(status == 0 || (WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL)) << status;
    return status != 0;
}

} // namespace

TEST(InterruptedSave, KilledAtAnyStepLeavesWhollyTheOldOrTheNewProject)
{
    const PendingSave save;
    const auto rename = [&](const char* from, const char* to) {
        EXPECT_TRUE(QFile::rename(save.disk.path(from), save.disk.path(to)));
    };
    std::map<std::string, int> outcomes;
    for (int step = 0; StrikeSaveAtStep(save, step, Mishap::Kill) && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        if (step % 3 == 0) { // the user doesn't know that there is something to recover
            rename("a.vezevo", "renamed.vezevo");
            Open(save.disk.utf8Path("renamed.vezevo"));
            rename("renamed.vezevo", "a.vezevo");
        }
        const Project opened = Open(save.path);
        ++outcomes[opened.name];
        if (opened.name == "old")
            EXPECT_TRUE(StoredFiles(save.disk.path()) == save.before);
        else
            save.ExpectWhollyNew(opened);

        EXPECT_EQ(WriteProject(save.path, opened), "") << "the project can be worked on";
        EXPECT_TRUE(QDir(save.disk.path("temp")).entryList({"commit-*", "recovery-*"}).isEmpty());
        save.Reset();
    }
    EXPECT_GT(outcomes["old"], 30);
    EXPECT_GT(outcomes["new"], 3);
}

TEST(InterruptedSave, APowerCutAtAnyStepCostsNoSavedProject)
{
    const PendingSave save;
    const QString output = ToQString(save.project.tasks.at(0).outputDirectory) + "/solution.pos";
    std::map<std::string, int> outcomes;
    bool struck = true;
    for (int step = 0; struck && !HasFailure(); step += 7) {
        SCOPED_TRACE(step);
        JqTest::WriteBytes(output, "new"); // the cut before has taken it
        struck = StrikeSaveAtStep(save, step, Mishap::PowerCut);
        const Project opened = Open(save.path);
        ++outcomes[opened.name];
        EXPECT_TRUE(struck || opened.name == "new") << "it was saved";
        if (opened.name == "new")
            save.ExpectWhollyNew(opened);
        const Files files = StoredFiles(save.disk.path());
        for (const auto& [name, bytes] : save.before)
            EXPECT_TRUE(opened.name == "new" || (files.contains(name) && files.at(name) == bytes))
                << name.toStdString();
        save.Reset();
    }
    EXPECT_GT(outcomes["old"], 5);
}

TEST(InterruptedSave, AnEarlierBuildsJournalIsUnderstood)
{
    const JqTest::TempFolder disk;
    const std::string path = disk.utf8Path("a.vezevo");
    SaveAndOpen(path, {});
    const ProjectFolder folder(path);
    const QByteArray document = ReadProjectContainer(path).document;
    WriteProjectContainer(folder, {document, {}}); // its saves had no id of their own
    const QString added = folder.Name("logs", "new");
    const QString stale = folder.Name("logs", "old");
    for (const bool committed : {true, false}) {
        disk.write(added, "");
        disk.write(stale, "");
        JqTest::WriteBytes(folder.Path(folder.IndexName()), folder.IndexBytes({added, stale}));
        const QByteArray saved = committed ? document : "another";
        const QByteArray stamp = QCryptographicHash::hash(saved, QCryptographicHash::Md5).toHex();
        disk.write("temp/commit-x/journal.jsonl", R"({"project":"a.vezevo"})"
                                                  "\n{\"backup\":\"\",\"file\":\"" +
                                                      added.toUtf8() + "\"}\n{\"document\":\"" +
                                                      stamp + "\",\"stale\":[\"" + stale.toUtf8() +
                                                      "\"]}\n");
        Open(path);
        EXPECT_EQ(QFile::exists(disk.path(added)), committed);
        EXPECT_EQ(QFile::exists(disk.path(stale)), !committed);
        EXPECT_FALSE(QFile::exists(disk.path("temp/commit-x")));
    }
}

TEST(InterruptedSave, ADiskThatFillsUpAtAnyStepLeavesWhollyTheOldOrTheNewProject)
{
    const PendingSave save;
    int failures = 0;
    for (int step = 0; !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        stepsLeft = step;
        mishap = Mishap::FullDisk;
        const std::string error = WriteProject(save.path, save.project);
        mishap = Mishap::None;
        if (error.empty()) {
            save.ExpectWhollyNew(Open(save.path));
        } else {
            ++failures;
            EXPECT_TRUE(error.starts_with("磁盘已满，无法写入：" + save.disk.utf8Path())) << error;
            EXPECT_EQ(error.find("/."), std::string::npos) << error;
            EXPECT_TRUE(StoredFiles(save.disk.path()) == save.before) << error;
        }
        if (stepsLeft >= 0)
            break;
        save.Reset();
    }
    EXPECT_GT(failures, 20);
}

TEST(InterruptedSave, KeepsTheStateBeforeItAlsoWhereADiskHasNoLinks)
{
    const PendingSave save;
    const QDateTime saved = QFileInfo(ToQString(save.path)).lastModified();
    mishap = Mishap::NoLinks;
    EXPECT_EQ(WriteProject(save.path, save.project), "");
    mishap = Mishap::None;
    save.disk.write("a.vezevo", "damaged");
    EXPECT_EQ(FindPreviousSave(save.path), saved);
    EXPECT_EQ(RestorePreviousSave(save.path), "");
    EXPECT_EQ(Open(save.path).name, "old");
}

TEST(InterruptedSave, TellsWhereTheBackupsAreWhenItCannotPutThemBack)
{
    const PendingSave save;
    stepsLeft = 2; // the caches are replaced, the solution isn't
    mishap = Mishap::NoRenames;
    const std::string error = WriteProject(save.path, save.project);
    mishap = Mishap::None;
    const QString recovery = ToQString(error).section("备份保留在：", 1);
    ASSERT_TRUE(recovery.startsWith(save.disk.path("temp/recovery-"))) << error;
    const auto& [name, old] = *save.before.lower_bound("observations/");
    EXPECT_TRUE(JqTest::ReadBytes(recovery + "/journal.jsonl")
                    .contains("{\"backup\":\"1\",\"file\":\"" + name.toUtf8() + "\"}"));
    EXPECT_TRUE(JqTest::ReadBytes(recovery + "/1") == old);
}

TEST(InterruptedSave, AProjectOnAFullDiskCanBeLookedAt)
{
    const PendingSave save;
    stepsLeft = 0;
    mishap = Mishap::FullDisk;
    const Project opened = Open(save.path);
    const std::string error = ErrorOf([&] { AcquireProcessingDirectory(opened, "A-C"); });
    mishap = Mishap::None;
    EXPECT_EQ(AssetBytes(opened, "assetA", "observations"), "old A");
    EXPECT_TRUE(error.starts_with("磁盘已满，无法写入：")) << error;
}

TEST(FullDisk, IsNamedForAProgramThatCouldNotSayWhyItFailed)
{
    const JqTest::TempFolder disk;
    const auto failure = [&] { return ErrorOf([&] { JqIO::RequireSpaceIn(disk.path()); }); };
    EXPECT_EQ(failure(), "");
    stepsLeft = 0;
    mishap = Mishap::FullDisk;
    const std::string error = failure();
    mishap = Mishap::None;
    EXPECT_EQ(error, "磁盘已满，无法写入：" + disk.utf8Path());
    EXPECT_TRUE(disk.files().isEmpty());
}

TEST(KilledProgram, LeavesNothingInTemp)
{
    PendingSave save;
    save.project = {}; // closes it here
    const auto temp = [&](const QStringList& names) {
        return QDir(save.disk.path("temp"))
            .entryList(names, QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)
            .join(' ')
            .toStdString();
    };
    int pipe[2];
    ASSERT_EQ(::pipe(pipe), 0);
    const pid_t child = fork();
    if (child == 0) {
        Project opened = Open(save.path);
        ImportProjectAttachment(opened, save.field.write("a.atx", "antenna").toStdString());
        const auto work = CreateProjectWorkDirectory(opened.workingDirectory, "import-", true);
        const auto run = AcquireProcessingDirectory(opened, "A-B");
        (void)!::write(pipe[1], "", 1);
        pause();
    }
    char ready = 0;
    ASSERT_EQ(::read(pipe[0], &ready, 1), 1);
    const std::string running = temp({"import-*", "working-*", "p-*"});
    EXPECT_EQ(WriteProject(save.path, Open(save.path)), "");
    EXPECT_TRUE(IsOpenElsewhere(save.disk.path("temp")));
    EXPECT_EQ(temp({}), running);

    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    save.disk.write("temp/working-x.jqcache.lock.rmlock", "");
    EXPECT_EQ(WriteProject(save.path, Open(save.path)), "");
    EXPECT_FALSE(IsOpenElsewhere(save.disk.path("temp")));
    EXPECT_EQ(temp({}), "");
}

TEST(KilledProgram, KeepsItsLockUntilItsWorkIsGone)
{
    const JqTest::TempFolder temp;
    const QByteArray signature = "4711\nBastolin\nFIELD-LAPTOP\n";
    temp.write("import-1.lock", signature);
    int visits = 0;
    VisitUnheldLocks(temp.path(), {"import-*"}, [&](const QString& work) {
        ++visits;
        EXPECT_EQ(work, temp.path("import-1"));
        EXPECT_EQ(temp.read("import-1.lock"), signature) << "a kill now must leave it";
    });
    EXPECT_EQ(visits, 1);
    EXPECT_FALSE(QFile::exists(temp.path("import-1.lock")));
}

// A run removes thousands of folders in the background, each with its lock, while others save.
TEST(ProjectLocks, NobodyWaitsForOneThatHasJustGone)
{
    const JqTest::TempFolder temp;
    temp.write("p-a.lock", "4711");
    temp.write("p-b.lock", "4711");
    pauses = 0;
    QStringList visited;
    VisitUnheldLocks(temp.path(), {"p-*"}, [&](const QString& path) {
        visited << path;
        QFile::remove(temp.path("p-b.lock"));
    });
    EXPECT_EQ(visited, QStringList(temp.path("p-a")));
    EXPECT_EQ(pauses, 0);
}
