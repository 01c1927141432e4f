#include "Walk.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "drone/DjiFileTransferWidget.h"

#include <QComboBox>
#include <QDir>
#include <QTableView>
#include <gtest/gtest.h>

using namespace JqTest;

namespace {

/// Files of memory cards are gathered, by copy or by move, while new ones come. Every file has a
/// content of its own, so that none can get lost or be replaced unseen.
class TransferDay : public Walk {
public:
    explicit TransferDay(unsigned) : Walk(&answers)
    {
        JqShared::SetProgramDirectory(settings.path());
        for (const char* name : {"卡1", "卡2", "工程/原始", "工程/照片"})
            QDir().mkpath(folder.path(name));
        record("卡1");
        record("卡2");
        choose("源文件位置");
        choose("目标文件位置");
        step("再飞一个架次", 3, [this] { record(any(QStringList{"卡1", "卡2"})); });
        for (const char* label : {"源文件位置", "目标文件位置"})
            step(label, 3, [this, label] { choose(label); });
        step("文件类型", 3, [this] {
            selectEntry(page, "选择文件类型",
                        any(QStringList{"RTK", "JPG", "MRK", "全部文件（*）"}));
        });
        step("处理方式", 3, [this] {
            press(page, any(QStringList{"拷贝", "剪切", "复制并修改后缀名为 .rtcm3"}));
        });
        step("执行", 8, [this] { transfer(); });
    }
    ~TransferDay() override { JqShared::SetProgramDirectory({}); }

private:
    /// Cards use the same names again.
    void record(const QString& card)
    {
        const QString flight = card + "/DJI_" + QString::number(pick(3));
        for (const char* name : {"DJI_0001.JPG", "DJI_0002.JPG", "Timestamp.MRK", "DJI.RTK"})
            if (const QString path = flight + '/' + name; !disk.contains(path)) {
                disk[path] = path.toUtf8() + QByteArray::number(++lastContent);
                folder.write(path, disk[path]);
            }
    }

    void choose(const char* label)
    {
        answers.choose(
            folder.path(any(QStringList{"卡1", "卡2", "工程", "工程/原始", "工程/照片"})));
        pressBeside(page, label);
    }

    void transfer()
    {
        press(page, "执行");
        ASSERT_TRUE(waitUntil([this] { return button(page, "执行")->isEnabled(); }));
        const auto& table = *page.findChild<QTableView*>()->model();
        const bool isMove = button(page, "剪切")->isChecked();
        for (int row = 0; row < table.rowCount(); ++row) {
            const auto path = [&](int column) {
                return QDir(folder.path())
                    .relativeFilePath(
                        QDir::fromNativeSeparators(table.index(row, column).data().toString()));
            };
            const QString outcome = table.index(row, 4).data().toString();
            ASSERT_TRUE(disk.contains(path(1))) << path(1).toStdString();
            EXPECT_TRUE(outcome.startsWith("成功") != disk.contains(path(2)))
                << path(2).toStdString() << ": " << outcome.toStdString();
            if (outcome.startsWith("成功"))
                disk[path(2)] = isMove ? disk.take(path(1)) : disk[path(1)];
        }
    }

    void check() override
    {
        EXPECT_EQ(folder.files(), disk.keys());
        for (const auto& [path, content] : disk.asKeyValueRange())
            EXPECT_EQ(folder.read(path), content) << path.toStdString();
        expectNear("文件数", double(folder.files().size()), double(disk.size()), 0);
    }

    TempFolder folder, settings;
    ModalAnswers answers;
    Jq::DjiFileTransferWidget page;
    QMap<QString, QByteArray> disk; // by path in the folder
    int lastContent = 0;
};

TEST(TransferWalk, NoFileGetsLost)
{
    TakeWalks<TransferDay>({.walks = 10, .steps = 20});
}

} // namespace
