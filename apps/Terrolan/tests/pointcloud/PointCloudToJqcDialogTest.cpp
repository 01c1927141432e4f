#include "pointcloud/PointCloudToJqcDialog.h"

#include "ModalAnswers.h"
#include "WorkbenchTest.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "pointcloud/TestCloud.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>

using namespace JqTest;
using namespace Terrolan;

namespace {

class PointCloudToJqcDialogTest : public testing::Test {
protected:
    QString cloud(const QString& name, std::uint64_t count = 500)
    {
        folder.write(name, {});
        WriteCloud(folder.utf8Path(name), {.count = count});
        return folder.path(name);
    }
    void choose(const QStringList& paths)
    {
        answers.chooseAll(paths);
        press(dialog, "选择点云...");
    }
    void waitForEnd()
    {
        ASSERT_TRUE(waitUntil([&] { return button(dialog, "关闭")->isEnabled(); }));
    }
    QLineEdit& output() const { return *editor<QLineEdit>(dialog, "目标 JLAS："); }
    QString bar() const { return dialog.findChild<QProgressBar*>()->text(); }
    QString log() const { return editor<QPlainTextEdit>(dialog, "日志")->toPlainText(); }

    TempFolder folder;
    ModalAnswers answers;
    PointCloudToJqcDialog dialog;
};

using PointCloudConverterCommandTest = WorkbenchTest;

} // namespace

TEST_F(PointCloudToJqcDialogTest, PacksEachFileOnceAndThenReusesThePackage)
{
    const QString lower = cloud("day1/a.las", 500), upper = cloud("day1/A.las", 300);
    ASSERT_TRUE(QFile::link(lower, folder.path("day1/link.las")));
    choose({lower, upper, folder.path("day1/link.las")});
    EXPECT_TRUE(showsText(dialog, "已选择 2 个点云文件"));
    EXPECT_EQ(output().text(), folder.path("day1/day1.jlas"));

    output().setText("day1.jlas");
    press(dialog, "开始转换");
    waitForEnd();
    EXPECT_EQ(answers.lastBox().title, "点云转 JLAS 完成");
    EXPECT_TRUE(showsText(dialog, "包摘要：2 个来源，800 个点，"));
    EXPECT_EQ(bar(), "总进度 100%");
    EXPECT_EQ(
        DeVozWorkflow::PointCloudPackageWorkflow::InspectPackage(folder.utf8Path("day1/day1.jlas"))
            .pointCount,
        800u);

    answers.answer(QMessageBox::No);
    press(dialog, "开始转换");
    EXPECT_EQ(log().count("开始转换："), 1);
    answers.answer(QMessageBox::Yes);
    press(dialog, "开始转换");
    waitForEnd();
    EXPECT_EQ(answers.lastBox().title, "JLAS 已复用");
}

TEST_F(PointCloudToJqcDialogTest, ChecksItsInputsAndReportsAFailure)
{
    const auto refusal = [&](const QString& path) {
        output().setText(path);
        press(dialog, "开始转换");
        return answers.lastBox().text;
    };
    EXPECT_EQ(refusal(folder.path("out.jlas")), "请先选择至少一个 LAS/LAZ 点云文件。");
    choose({folder.write("strip.1.laz", "no cloud")});
    EXPECT_EQ(output().text(), folder.path("strip.1.jlas"));
    EXPECT_EQ(refusal("  "), "请选择 JLAS 输出路径。");
    EXPECT_EQ(refusal(folder.path("out.las")), "JLAS 输出文件必须使用 .jlas 扩展名。");

    answers.choose(folder.path("out.2024"));
    press(dialog, "浏览...");
    EXPECT_EQ(output().text(), folder.path("out.2024.jlas"));

    output().setText(folder.path("out.JLAS"));
    press(dialog, "开始转换");
    waitForEnd();
    EXPECT_EQ(answers.lastBox().title, "点云转 JLAS 失败");
    EXPECT_EQ(bar(), "转换失败");
    EXPECT_EQ(folder.files(), QStringList{"strip.1.laz"});
}

TEST_F(PointCloudToJqcDialogTest, ClosingDuringARunCancelsItOnce)
{
    choose({cloud("a.laz", 600'000)});
    dialog.show();
    press(dialog, "开始转换");
    dialog.close();
    QTest::keyClick(&dialog, Qt::Key_Escape);
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_FALSE(button(dialog, "取消转换")->isEnabled());
    waitForEnd();
    EXPECT_EQ(log().count("已请求取消点云转 JLAS。"), 1);
    EXPECT_EQ(bar(), "已取消");
    EXPECT_TRUE(answers.boxes().isEmpty());
    EXPECT_EQ(folder.files(), QStringList{"a.laz"});
    EXPECT_TRUE(dialog.close());
}

TEST_F(PointCloudConverterCommandTest, OpensTheDialog)
{
    ModalAnswers answers;
    answers.inDialog([](QDialog& dialog) { EXPECT_EQ(dialog.windowTitle(), "点云转 JLAS"); });
    run(Command::ConvertPointCloud);
    EXPECT_EQ(status(), "已关闭点云转 JLAS 窗口");
}
