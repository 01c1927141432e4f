#include "TestFiles.h"
#include "drone/BatchFileTransferService.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QStorageInfo>
#include <gtest/gtest.h>

#include <unistd.h>

namespace {

using namespace JqTest;
using Mode = JqDomain::BatchFileTransferMode;

struct FileTransfer : testing::Test {
    TempFolder card, target;

    auto transfer(const char* type, Mode mode, const QString& to,
                  const JqShared::CancelCallback& canceled = {})
    {
        return JqService::BatchFileTransferService::TransferFiles(
            {card.utf8Path(), to.toStdString(), type, mode}, {}, canceled);
    }
};

TEST_F(FileTransfer, TakesTheFilesOfATypeButNoLinksOrHiddenOnes)
{
    for (const char* name : {"a/x.las", "Y.LAS", "x.laz", "las", "1_ppkraw.bin", ".h/z.las"})
        card.write(name, name);
    QFile::link(card.path("Y.LAS"), card.path("link.las"));
    QFile::link(card.path("a"), card.path("linked"));
    const std::pair<const char*, QStringList> cases[] = {
        {"*.las", {"Y.LAS", "x.las"}},
        {".las", {"Y.LAS", "x.las"}},
        {" LAS ", {"Y.LAS", "x.las"}},
        {"PPKRAW.BIN", {"1_ppkraw.bin"}},
        {"*.*", {"1_ppkraw.bin", "Y.LAS", "las", "x.las", "x.laz"}},
        {"as", {}},
    };
    for (const auto& [type, names] : cases) {
        const TempFolder to;
        EXPECT_EQ(transfer(type, Mode::Copy, to.path()).matchedCount, names.size()) << type;
        EXPECT_EQ(to.files(), names) << type;
    }
    EXPECT_EQ(transfer("as", Mode::Copy, target.path()).message, "未找到符合文件类型的文件");
}

TEST_F(FileTransfer, NeverReplacesAFile)
{
    card.write("B/1.RTK", "second");
    card.write("a/1.RTK", "first");
    card.write("a/2.RTK", "new");
    target.write("2.RTK", "old");

    const auto result = transfer("rtk", Mode::Cut, target.path());
    EXPECT_TRUE(result.success);
    EXPECT_EQ(result.message, "共匹配 3 个文件，成功 1 个，跳过 2 个，失败 0 个");
    EXPECT_EQ(target.read("1.RTK") + target.read("2.RTK"), "firstold");
    EXPECT_EQ(card.files(), QStringList({"B/1.RTK", "a/2.RTK"}));
}

TEST_F(FileTransfer, OnlyANewSuffixWorksWithinOneFolder)
{
    card.write("a.1.RTK", "a");
    card.write("b.rtcm3", "b");
    QFile::link(card.path(), target.path("link"));
    EXPECT_EQ(transfer("*", Mode::Cut, target.path("link")).message,
              "拷贝或剪切时，源文件夹与目标文件夹不能相同");

    const auto result = transfer("*", Mode::CopyWithNewSuffix, card.path());
    EXPECT_EQ(result.items.at(1).message, "源文件与目标文件相同，未处理");
    EXPECT_EQ(card.files(), QStringList({"a.1.RTK", "a.1.rtcm3", "b.rtcm3"}));
}

TEST_F(FileTransfer, AMoveBetweenFileSystemsNeverLosesAFile)
{
    const QTemporaryDir other("/dev/shm/jq-test-XXXXXX");
    if (!other.isValid() || QStorageInfo(other.path()) == QStorageInfo(card.path()))
        GTEST_SKIP() << "needs a second file system";
    const auto arrived = [&] { return QDir(other.path()).entryList(QDir::Files | QDir::Hidden); };
    const QByteArray large = QByteArray("0123456").repeated(400'000);
    {
        QFile file(card.write("1.JPG", large));
        ASSERT_TRUE(file.open(QFile::Append));
        file.setFileTime(QDateTime::fromSecsSinceEpoch(1'700'000'000), QFile::FileModificationTime);
    }

    int questions = 0; // the third comes in the middle of the file
    EXPECT_EQ(transfer("*", Mode::Cut, other.path(), [&] { return ++questions > 2; }).skippedCount,
              1);
    EXPECT_EQ(arrived(), QStringList());

    card.write("2.JPG", "small");
    const auto onFullDisk = [&] {
        const FullDisk full(large.size() - 1);
        return transfer("*", Mode::Cut, other.path());
    }();
    EXPECT_FALSE(onFullDisk.success);
    EXPECT_EQ(onFullDisk.items.at(0).message, "剪切失败");
    EXPECT_EQ(arrived(), QStringList{"2.JPG"});

    if (geteuid() != 0) { // a card that is locked
        const auto permissions = QFile::permissions(card.path());
        QFile::setPermissions(card.path(), QFile::ReadOwner | QFile::ExeOwner);
        EXPECT_EQ(transfer("*", Mode::Cut, other.path()).failedCount, 1);
        EXPECT_EQ(arrived(), QStringList{"2.JPG"});
        QFile::setPermissions(card.path(), permissions);
    }

    EXPECT_TRUE(transfer("*", Mode::Cut, other.path()).success);
    EXPECT_TRUE(ReadBytes(other.filePath("1.JPG")) == large);
    EXPECT_EQ(QFileInfo(other.filePath("1.JPG")).lastModified().toSecsSinceEpoch(), 1'700'000'000);
    EXPECT_EQ(card.files(), QStringList());
}

} // namespace
