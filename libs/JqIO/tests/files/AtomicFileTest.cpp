#include "files/AtomicFile.h"

#include "TestFiles.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QTextStream>
#include <gmock/gmock.h>

#include <cerrno>

#include <unistd.h>

using namespace JqIO;

TEST(AtomicFile, ReplacesTheTargetOnlyOnCommit)
{
    const JqTest::TempFolder folder;
    const QString path = folder.write("成果.bin", "old");
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner);
    AtomicFile(path).write("abandoned");

    AtomicFile file(path);
    file.write("....body");
    file.seek(0);
    file.write("head");
    EXPECT_EQ(folder.read("成果.bin"), "old");
    ASSERT_TRUE(file.Commit());
    EXPECT_EQ(folder.read("成果.bin"), "headbody");
    EXPECT_FALSE(QFile::permissions(path) & QFile::ReadOther);
    EXPECT_EQ(folder.files(), QStringList{"成果.bin"});
}

TEST(AtomicFile, AFullDiskFailsAndLeavesTheOldFile)
{
    const JqTest::TempFolder folder;
    const QString path = folder.write("a.txt", "old");
    // The first fails only with the last buffer, the second while writing.
    for (const int size : {200, 200000}) {
        const JqTest::FullDisk full(100);
        AtomicFile file(path);
        file.write(QByteArray(size, 'x'));
        EXPECT_FALSE(file.Commit());
        EXPECT_EQ(file.errorString(), qt_error_string(EFBIG)) << size;
    }
    {
        AtomicFile file(path);
        QTextStream stream(&file);
        {
            const JqTest::FullDisk full(100);
            stream << QString(200000, 'x') << Qt::flush;
        }
        file.write("there is room again, but a piece is missing");
        EXPECT_FALSE(file.Commit());
    }
    EXPECT_EQ(folder.read("a.txt"), "old");
    EXPECT_EQ(folder.files(), QStringList{"a.txt"});
}

TEST(AtomicFile, RefusesWhatCannotBeAFile)
{
    const JqTest::TempFolder folder;
    QDir().mkpath(folder.path("sub"));
    for (const QString& path : {QString(), folder.path("sub"), folder.path("missing/a.txt")})
        EXPECT_EQ(SaveFile(path, "x"), SaveOutcome::NotCreated) << path.toStdString();
}

TEST(AtomicFile, FollowsLinksAndTakesLongNames)
{
    const JqTest::TempFolder folder;
    QFile::link(folder.write("real.txt", "old"), folder.path("link.txt"));
    EXPECT_EQ(SaveFile(folder.path("link.txt"), "new"), SaveOutcome::Saved);
    EXPECT_EQ(folder.read("real.txt"), "new");
    EXPECT_EQ(SaveFile(folder.path(QString(80, u'点') + ".csv"), ""), SaveOutcome::Saved);
}

TEST(PendingFile, KeepsTheSuffixAndNeedsAFileToCommit)
{
    const JqTest::TempFolder folder;
    PendingFile pending(folder.write("a.b.jdem", "old"));
    EXPECT_THAT(QFileInfo(pending.Path()).fileName().toStdString(),
                testing::MatchesRegex(R"(a\.b\.tmp-[0-9a-f-]+\.jdem)"));
    EXPECT_FALSE(pending.Commit());
    EXPECT_EQ(folder.read("a.b.jdem"), "old");
    JqTest::WriteBytes(pending.Path(), "new");
    EXPECT_TRUE(pending.Commit());
    EXPECT_EQ(folder.read("a.b.jdem"), "new");
}

TEST(PendingFile, WhatAKilledProgramLeftGoesWithTheNextOne)
{
    const JqTest::TempFolder folder;
    const QString own = MakeTemporarySiblingPath(folder.path("a.jlas"));
    const QString pid = QString("-%1-").arg(QCoreApplication::applicationPid());
    const auto name = [&](qint64 process) {
        return QFileInfo(own).fileName().replace(pid, QString("-%1-").arg(process));
    };
    QProcess ended;
    ended.start("true");
    const qint64 endedId = ended.processId();
    ended.waitForFinished();
    const QStringList kept = {"b.tmp-1.jlas", name(getppid()), name(getpid())};
    for (const QString& file : kept + QStringList{name(endedId), name(endedId) + ".aux.xml"})
        folder.write("other/" + file, "gigabytes");
    EXPECT_EQ(SaveFile(folder.path("other/c.txt"), ""), SaveOutcome::Saved);
    EXPECT_THAT(folder.files(),
                testing::UnorderedElementsAre("other/c.txt", "other/" + kept[0], "other/" + kept[1],
                                              "other/" + kept[2]));
}
