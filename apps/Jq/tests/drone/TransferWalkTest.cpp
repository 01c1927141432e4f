#include "Walk.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "drone/DjiFileTransferWidget.h"

#include <QComboBox>
#include <QDirIterator>
#include <QLineEdit>
#include <QStorageInfo>
#include <QTableView>
#include <QThread>
#include <gtest/gtest.h>

using namespace JqTest;

namespace {

/// Files of memory cards are gathered, by copy or by move, while new ones come, the disk fills up
/// or the user has no more time. Every file has a content of its own, so that none can get lost or
/// be replaced unseen.
class TransferDay : public Walk {
public:
    explicit TransferDay(unsigned) : Walk(&answers)
    {
        JqShared::SetProgramDirectory(settings.path());
        for (const QString& place : places)
            QDir().mkpath(place);
        record(places[0]);
        record(places[1]);
        chooseSource();
        chooseTarget();
        step("再飞一个架次", 3, [this] { record(places[pick(2)]); });
        step("源文件位置", 3, [this] { chooseSource(); });
        step("目标文件位置", 3, [this] { chooseTarget(); });
        step("文件类型", 3, [this] {
            selectEntry(page, "选择文件类型", any(QStringList{"RTK", "JPG", "全部文件（*）"}));
        });
        step("处理方式", 3, [this] {
            press(page, any(QStringList{"拷贝", "剪切", "复制并修改后缀名为 .rtcm3"}));
        });
        step("执行", 6, [this] { transfer(PhotoBytes); });
        step("执行，磁盘只剩一点空间", 2, [this] { transfer(PhotoBytes - 1); });
        step("执行，中途关闭该页", 2, [this] { transfer(PhotoBytes, [this] { page.close(); }); });
        step("执行，中途拔出卡1，再插入", 2, [this] { pullOutCard(); });
    }
    ~TransferDay() override { JqShared::SetProgramDirectory({}); }

private:
    static constexpr int PhotoBytes = 3000;

    /// Cards use the same names again.
    void record(const QString& card)
    {
        const QString flight = card + "/DJI_" + QString::number(pick(3));
        for (const char* name : {"DJI_0001.JPG", "DJI_0002.JPG", "Timestamp.MRK", "DJI.RTK"})
            if (const QString path = flight + '/' + name; !disk.contains(path)) {
                disk[path] = path.toUtf8() + QByteArray::number(++lastContent);
                if (path.endsWith("JPG"))
                    disk[path] = disk[path].leftJustified(PhotoBytes);
                WriteBytes(path, disk[path]);
            }
    }

    /// One with files.
    void chooseSource()
    {
        const QString file = disk.keys()[pick(disk.size())];
        QStringList sources = places;
        sources.removeIf([&](const QString& place) { return !file.startsWith(place + '/'); });
        answers.choose(any(sources));
        pressBeside(page, "源文件位置");
    }
    void chooseTarget()
    {
        answers.choose(any(places));
        pressBeside(page, "目标文件位置");
    }

    bool isIdle() { return button(page, "剪切")->isEnabled(); }

    void pullOutCard()
    {
        const QString card = places[0], away = cards.filePath("拔出");
        if (editor<QLineEdit>(page, "目标文件位置")->text().startsWith(card))
            return;
        isPulled = true;
        transfer(PhotoBytes, [&] {
            QThread::usleep(pick(2000));
            QDir().rename(card, away);
            EXPECT_TRUE(waitUntil([this] { return isIdle(); }));
            EXPECT_TRUE(QDir().rename(away, card));
        });
        isPulled = false;
    }

    /// `room`: for each file that is written.
    void transfer(
        int room, const std::function<void()>& meanwhile = [] {})
    {
        {
            const FullDisk full(room);
            press(page, "执行");
            meanwhile();
            ASSERT_TRUE(waitUntil([this] { return isIdle(); }));
        }
        const auto& table = *page.findChild<QTableView*>()->model();
        const bool isMove = button(page, "剪切")->isChecked();
        for (int row = 0; row < table.rowCount(); ++row) {
            const auto text = [&](int column) {
                return table.index(row, column).data().toString();
            };
            const QString source = QDir::fromNativeSeparators(text(1)),
                          target = QDir::fromNativeSeparators(text(2));
            ASSERT_TRUE(disk.contains(source)) << source.toStdString();
            if (text(4) == "跳过：已停止，未处理")
                continue;
            const QString outcome = text(4).section("：", 0, 0);
            const bool isRenamed = isMove && diskOf(source) == diskOf(target);
            const bool fits = isRenamed || disk[source].size() <= room;
            if (outcome != "失败" || !isPulled) {
                EXPECT_EQ(outcome, QString(disk.contains(target) ? "跳过"
                                           : fits                ? "成功"
                                                                 : "失败"))
                    << target.toStdString();
            }
            if (outcome == "成功")
                disk[target] = isMove ? disk.take(source) : disk[source];
            else if (outcome == "失败" && isPulled &&
                     QFile::exists(target)) // whole, and still on the card
                disk[target] = disk.value(source);
        }
    }

    QByteArray diskOf(const QString& path) const
    {
        return QStorageInfo(path.startsWith(cards.path()) ? cards.path() : office.path()).device();
    }

    void check() override
    {
        QStringList found;
        for (const QString& root : {cards.path(), office.path()}) {
            QDirIterator files(root, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
            while (files.hasNext())
                found << files.next();
        }
        found.sort();
        EXPECT_EQ(found, disk.keys());
        for (const auto& [path, content] : disk.asKeyValueRange())
            EXPECT_EQ(ReadBytes(path), content) << path.toStdString();
        expectNear("文件数", double(found.size()), double(disk.size()), 0);
    }

    bool agreesTo(const QString& question) override
    {
        EXPECT_TRUE(question.contains("要停止并关闭吗")) << question.toStdString();
        return true;
    }

    const QTemporaryDir cards{"/dev/shm/jq-cards-XXXXXX"}; // mostly another file system
    TempFolder office, settings;
    const QStringList places{cards.filePath("卡1"), cards.filePath("卡2"), office.path("工程"),
                             office.path("工程/原始"), office.path("工程/照片")};
    ModalAnswers answers;
    Jq::DjiFileTransferWidget page;
    QMap<QString, QByteArray> disk; // by path
    int lastContent = 0;
    bool isPulled = false; // the first card, amid a run
};

TEST(TransferWalk, NoFileGetsLost)
{
    TakeWalks<TransferDay>({.walks = 10, .steps = 20});
}

} // namespace
