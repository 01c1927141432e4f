#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "converter/BatchProgressPanel.h"
#include "converter/InputListField.h"
#include "converter/T47Fields.h"
#include "forms/Layouts.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <gtest/gtest.h>

using namespace RoVuzizUi;
using namespace JqTest;

TEST(InputListField, ListsAFileOnceAndLeavesMissingOnesOutOfTheBatch)
{
    const TempFolder folder;
    const QString first = folder.write("a.las", ""), second = folder.write("A.las", "");
    InputListField list({"选择"}, {});
    list.edit()->setPlainText(" " + QString(first).replace('/', '\\') + "\n\n/missing.las");
    ModalAnswers answers;
    answers.chooseAll({first, second});

    press(list, "添加...");

    EXPECT_EQ(list.paths(), QStringList({first, "/missing.las", second}));
    EXPECT_EQ(list.existingFiles(), QStringList({first, second}));
}

TEST(InputListField, EveryClickRemovesOneWholeLine)
{
    InputListField list({}, {});
    list.setPaths({"a", "b", "c"});
    list.edit()->moveCursor(QTextCursor::NextBlock);
    for (const QStringList& left : {QStringList{"a", "c"}, QStringList{"a"}, QStringList{}}) {
        press(list, "删除行");
        EXPECT_EQ(list.paths(), left);
    }
}

TEST(T47Fields, TheSourceMeridianFollowsTheFileOnlyUntilItIsSet)
{
    QWidget window;
    T47Fields fields({}, &window);
    window.setLayout(Column({fields.file(), fields.t47Meridian(), fields.sourceMeridian()}));
    JqDomain::T47ParameterFileResult loaded{.success = true};
    loaded.parameters.modelIdentifier = "t47-four-parameter";
    loaded.parameters.coefficients = {0, 0, 0, 1};
    for (const char* meridian : {"114:30:00.00000E", "117:00:00.00000E"}) {
        loaded.parameters.centralMeridianText = meridian;
        ASSERT_TRUE(fields.takeParameters(loaded));
    }
    ASSERT_TRUE(fields.meridians());
    EXPECT_EQ(fields.meridians()->source, 114.5);
    EXPECT_EQ(fields.meridians()->t47, 117);

    EXPECT_FALSE(fields.takeParameters({.message = "T47 参数文件不存在"}));
    EXPECT_EQ(fields.error(), "T47 参数文件无效，T47 参数文件不存在");
    EXPECT_FALSE(fields.parameters().IsUsable());
    EXPECT_FALSE(fields.meridians());
}

TEST(BatchProgressPanel, AStopOutweighsAFailureAndEachBatchStartsClean)
{
    const struct {
        bool success, canceled;
        const char* text;
    } cases[] = {
        {false, true, "已取消"}, {false, false, "完成（部分失败）"}, {true, false, "转换完成"}};
    BatchProgressPanel progress("已用时：", ElapsedLabel::MinutesSeconds);
    const auto* files = progress.findChild<QProgressBar*>("batchFilesBar");
    for (const auto& first : cases) {
        progress.start(2);
        EXPECT_FALSE(progress.finishFile(first.success, first.canceled));
        EXPECT_EQ(files->text(), "文件 1 / 2");
        EXPECT_TRUE(progress.finishFile(true, false));
        EXPECT_EQ(files->text(), first.text);
    }
}

TEST(ElapsedLabel, TheFirstFieldNeverWraps)
{
    EXPECT_EQ(ElapsedLabel::timeText(3'907'999, ElapsedLabel::MinutesSeconds), "65:07");
    EXPECT_EQ(ElapsedLabel::timeText(363'907'000, ElapsedLabel::HoursMinutesSeconds), "101:05:07");
}
