#include "ProjectMaker.h"
#include "gnss/store/PreviousSave.h"
#include "gnss/store/ProjectDocument.h"
#include "gnss/store/ProjectFile.h"

#include <QDir>
#include <QSqlDatabase>
#include <QSqlQuery>

#include <gmock/gmock.h>

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using namespace testing;

namespace {

/// A project of two saves, the first with the name "old".
class DamagedProject : public Test {
protected:
    DamagedProject()
    {
        project.history.assign(2000, "导入观测数据：一天的外业");
        project.name = "old";
        project = SaveAndOpen(path, project);
        project.name = "new";
        project = SaveAndOpen(path, project);
        sound = disk.read("a.vezevo");
    }

    void query(const char* sql) const
    {
        {
            QSqlDatabase database = QSqlDatabase::addDatabase("QSQLITE", "damage");
            database.setDatabaseName(disk.path("a.vezevo"));
            EXPECT_TRUE(database.open() && QSqlQuery(database).exec(sql)) << sql;
        }
        QSqlDatabase::removeDatabase("damage");
    }

    JqTest::TempFolder disk;
    std::string path = disk.utf8Path("a.vezevo");
    Project project = NetworkProject();
    QByteArray sound;
};

} // namespace

TEST_F(DamagedProject, ASingleWrongBitDoesNoHarmOrIsReported)
{
    const QByteArray document = ProjectToJson(project);
    QList<qsizetype> used; // most of a page's free space is zero, and means nothing
    for (qsizetype i = 0; i < sound.size(); ++i) {
        if (sound[i] != 0)
            used << i;
    }
    constexpr int Flips = 1000;
    int reported = 0;
    for (int flip = 0; flip < Flips; ++flip) {
        // The first bytes are the file's own header, where a bit changes what all others mean.
        const qsizetype at = flip < 100 ? flip : used[used.size() / Flips * flip];
        QByteArray damaged = sound;
        damaged[at] = char(damaged[at] ^ (1 << flip % 8));
        disk.write("a.vezevo", damaged);
        const ProjectReadResult read = ProjectFromJson(path);
        if (read.success) {
            EXPECT_EQ(ProjectToJson(read.project), document) << at;
            continue;
        }
        ++reported;
        EXPECT_NE(read.message, "");
        EXPECT_TRUE(FindPreviousSave(path)) << at << read.message;
    }
    EXPECT_GT(reported, 800);
}

TEST_F(DamagedProject, GivesWayToTheStateBeforeItsLastSave)
{
    disk.write("a.vezevo", sound.chopped(sound.size() / 2));
    EXPECT_EQ(RestorePreviousSave(path), "");
    Project restored = Open(path);
    EXPECT_EQ(restored.name, "old");
    EXPECT_THAT(disk.files(), Contains(ResultOf(
                                  [&](const QString& name) {
                                      return name.startsWith("a.vezevo.damaged-") &&
                                             disk.read(name).size() == sound.size() / 2;
                                  },
                                  true)));
    EXPECT_NE(RestorePreviousSave(path), "") << "another window has done it already";
    restored.name = "newer";
    EXPECT_EQ(SaveAndOpen(path, restored).name, "newer");
}

TEST_F(DamagedProject, LeavesNoSolutionBehindThatIsNewerThanTheRestoredState)
{
    const auto run = [&](const char* task, const QByteArray& trajectory) {
        RunTask(project, task, {{"trajectory.pos", trajectory}, {"result.json", "{}"}});
        project = SaveAndOpen(path, project);
    };
    run("again", "of the old base position");
    run("once", "of either save");
    run("again", "of the new base position");
    disk.write("a.vezevo", "damaged");
    EXPECT_EQ(RestorePreviousSave(path), "");
    Open(path);

    QList<QByteArray> trajectories;
    for (const auto& [name, bytes] : StoredFiles(disk.path()))
        if (name.endsWith("trajectory.pos"))
            trajectories << bytes;
    EXPECT_THAT(trajectories, ElementsAre("of either save"));
}

TEST_F(DamagedProject, IsNotOfferedWhatItDoesNotNeed)
{
    EXPECT_FALSE(FindPreviousSave(path)) << "it is sound";
    query("UPDATE meta SET value='VeZevoCache/1' WHERE key='format'");
    EXPECT_FALSE(FindPreviousSave(path));

    // A save over another project's file has nothing of this one to go back to.
    Project other = NetworkProject();
    EXPECT_EQ(SaveProject(path, other), "");
    disk.write("a.vezevo", "damaged");
    EXPECT_FALSE(FindPreviousSave(path));
}

TEST_F(DamagedProject, FilesOfEarlierBuildsOpenWithoutADigest)
{
    query("DELETE FROM meta WHERE key='digest'");
    EXPECT_EQ(SaveAndOpen(path, Open(path)).name, "new");
}

TEST_F(DamagedProject, DoesNotKeepAnOpenOneFromBeingSaved)
{
    disk.write("a.vezevo", "damaged");
    EXPECT_EQ(SaveAndOpen(disk.utf8Path("copy/a.vezevo"), project).name, "new");
    EXPECT_EQ(SaveAndOpen(path, project).name, "new");
}
