#include "pointcloud/LasConverterDialog.h"

#include "DialogDriver.h"
#include "LasSpatialReference.h"
#include "LasWriter.h"
#include "ModalAnswers.h"
#include "TestFiles.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <gtest/gtest.h>

using namespace JqTest;

namespace {

class LumivexWindow : public testing::Test {
protected:
    void prepare(const QStringList& inputs)
    {
        answers.chooseAll(inputs).choose(SamplePath("Lumivex/site.T47"));
        press(window, "添加...");
        EXPECT_FALSE(button(window, "开始转换")->isEnabled());
        pressBeside(window, "T47参数文件：");
    }

    QString sample(const QString& name) const
    {
        return folder.write(name, ReadBytes(SamplePath("Lumivex/site.las")));
    }

    struct Cloud {
        int epsg = 4548;
        bool compressed = false;
        std::string system{}; ///< instead of the code
    };
    QString writeCloud(const QString& name, const Cloud& cloud) const
    {
        const std::uint8_t format = cloud.system.empty() ? 1 : 6;
        Las::Header header{.layout{.format{format}, .offset{520000, 3450000, 0}},
                           .compressed = cloud.compressed};
        Las::PointBlock points(header.layout, 1000);
        points.SetPosition(0, {520000, 3450000, 5});
        if (!cloud.compressed) // else the record of the packing comes first
            Las::SetSpatialReference(header, cloud.system.empty()
                                                 ? Las::SpatialReference::FromEpsg(cloud.epsg)
                                                 : Las::SpatialReference(cloud.system));
        Las::Writer writer(folder.utf8Path(name), header);
        writer.Write(points);
        writer.Close();
        return folder.path(name);
    }

    TempFolder folder;
    ModalAnswers answers;
    Lumivex::LasConverterDialog window;
};

} // namespace

TEST_F(LumivexWindow, ABadFileDoesNotStopTheOthers)
{
    prepare({folder.write("a.las", "no cloud"), sample("b.las")});
    press(window, "开始转换");
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "LAS转换：部分文件处理失败"); }));
    EXPECT_TRUE(showsText(window, "LAS转换：中央子午线相同，直接执行T47转换"));
    EXPECT_EQ(folder.files(), (QStringList{"a.las", "b.las", "b_T.las"}));
    EXPECT_EQ(Las::ReadHeader(folder.utf8Path("b_T.las")).minimum, (Las::Xyz{7000, 9900, 42.5}));
    EXPECT_TRUE(button(window, "开始转换")->isEnabled());
}

TEST_F(LumivexWindow, ADamagedLazFileIsNamedAndTheOthersGoOn)
{
    const QString damaged = writeCloud("2.laz", {.compressed = true});
    constexpr int headerBytes = 227, recordHeadBytes = 54, itemVersion = 38;
    folder.write("2.laz", folder.read("2.laz").replace(headerBytes + recordHeadBytes + itemVersion,
                                                       1, QByteArray(1, '\0')));
    prepare({sample("1.las"), damaged, sample("3.las"), writeCloud("4.laz", {.compressed = true})});
    press(window, "开始转换");
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "LAS转换：部分文件处理失败"); }));
    EXPECT_TRUE(showsText(window, "LAS转换：2.laz：转换失败"));
    EXPECT_EQ(folder.files().filter("_T"), (QStringList{"1_T.las", "3_T.las", "4_T.las"}));
}

TEST_F(LumivexWindow, AnEarlierResultIsReplacedOnlyWithLeave)
{
    folder.write("a_T.las", "yesterday's");
    prepare({sample("a.las")});
    answers.answer(QMessageBox::No).answer(QMessageBox::Yes);
    press(window, "开始转换");
    EXPECT_TRUE(answers.lastBox().text.contains(folder.path("a_T.las")));
    EXPECT_EQ(folder.read("a_T.las"), "yesterday's");
    press(window, "开始转换");
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "LAS转换：全部完成"); }));
    EXPECT_NE(folder.read("a_T.las"), "yesterday's");
}

TEST_F(LumivexWindow, AListedFileThatIsGoneIsNamedBeforeTheOthersAreConverted)
{
    const QString gone = sample("gone.las");
    prepare({gone, sample("a.las")});
    QFile::remove(gone);
    answers.answer(QMessageBox::No).answer(QMessageBox::Yes);
    press(window, "开始转换");
    EXPECT_TRUE(answers.lastBox().text.startsWith("有 1 个输入文件不存在：\n" + gone));
    EXPECT_EQ(folder.files(), QStringList("a.las"));
    press(window, "开始转换");
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "LAS转换：全部完成"); }));
}

TEST_F(LumivexWindow, ClashingOutputsStartNothing)
{
    prepare({sample("x.las"), sample("x_T.las")});
    press(window, "开始转换");
    EXPECT_TRUE(showsText(window, "未开始转换：" + folder.path("x_T.las")));
    EXPECT_FALSE(button(window, "停止")->isEnabled());
}

TEST_F(LumivexWindow, NeitherEnterNorEscapeLosesABatch)
{
    prepare({folder.write("bad.las", "no cloud"), sample("b.las")});
    window.show();
    answers.answer(QMessageBox::No);
    press(window, "开始转换");
    for (const int key : {Qt::Key_Return, Qt::Key_Escape}) {
        QKeyEvent pressed(QEvent::KeyPress, key, Qt::NoModifier);
        QCoreApplication::sendEvent(window.focusWidget(), &pressed);
    }
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "LAS转换：部分文件处理失败"); }));
    EXPECT_TRUE(showsText(window, "LAS转换：bad.las：转换失败"));
    EXPECT_TRUE(folder.files().contains("b_T.las"));
    EXPECT_TRUE(window.isVisible());
}

TEST_F(LumivexWindow, AFileThatLiesElsewhereIsAskedAbout)
{
    writeCloud("a.las", {.epsg = 4547});
    prepare({folder.path("a.las")});
    auto& meridian = *editor<QLineEdit>(window, "原始坐标中央子午线：");
    EXPECT_EQ(meridian.text(), "114:00:00.00000E");
    meridian.setText("117:00:00.00000E");
    answers.answer(QMessageBox::No).answer(QMessageBox::Yes);
    press(window, "开始转换");
    EXPECT_TRUE(answers.lastBox().text.contains("a.las：CGCS2000 / 3-degree Gauss-Kruger CM 114E"));
    EXPECT_EQ(folder.files(), QStringList("a.las"));
    press(window, "开始转换");
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "LAS转换：全部完成"); }));
}

TEST_F(LumivexWindow, HeightsAboveTheSeaMayStay)
{
    writeCloud("sea.las",
               {.system = "COMPD_CS[\"site\"," + Las::SpatialReference::FromEpsg(4548).Wkt() +
                          ",VERT_CS[\"EGM96 height\",VERT_DATUM[\"EGM96\",2005],"
                          "UNIT[\"metre\",1]]]"});
    prepare({folder.path("sea.las"), writeCloud("plain.las", {})});
    const QByteArray madeWithLatitudes =
        ReadBytes(SamplePath("Lumivex/site.T47")).replace("[T47]", "[T47]\nMeridianSide=1");
    editor<QLineEdit>(window, "T47参数文件：")->setText(folder.write("a.T47", madeWithLatitudes));
    answers.answer("高程不变");
    press(window, "开始转换");
    EXPECT_TRUE(answers.lastBox().text.startsWith("有 1 个文件写明高程已是海拔高：\nsea.las\n"));
    ASSERT_TRUE(waitUntil([&] { return showsText(window, "LAS转换：全部完成"); }));
    for (const auto& [name, height] : {std::pair{"sea_T.las", 0.0}, {"plain_T.las", 2.5}})
        EXPECT_EQ(Las::ReadHeader(folder.utf8Path(name)).minimum[2], height) << name;
}

TEST_F(LumivexWindow, ClosingStopsTheBatch)
{
    prepare({sample("a.las"), sample("b.las")});
    press(window, "开始转换");
    answers.answer(QMessageBox::Yes);
    window.reject();
    EXPECT_TRUE(showsText(window, "LAS转换：已停止"));
    EXPECT_FALSE(folder.files().contains("b_T.las"));
}

TEST_F(LumivexWindow, TheNextSitesCloudsGoBesideTheirOwnFiles)
{
    auto* output = editor<QLineEdit>(window, "输出目录：");
    const auto add = [&](const QString& name) {
        answers.choose(sample(name));
        press(window, "添加...");
        return output->text();
    };
    EXPECT_EQ(add("site1/a.las"), folder.path("site1"));
    EXPECT_EQ(add("site2/b.las"), folder.path("site1"));
    press(window, "删除行");
    EXPECT_EQ(output->text(), folder.path("site2"));
    press(window, "删除行");
    EXPECT_EQ(add("site3/c.las"), folder.path("site3"));
    press(window, "删除行");
    output->setText(folder.path("results"));
    EXPECT_EQ(add("site1/a.las"), folder.path("results"));
}
