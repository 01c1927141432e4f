#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "exchange/BatchAngleFormatDialog.h"
#include "exchange/DataDownloadDialog.h"
#include "exchange/DmsConverterDialog.h"
#include "hub/HubWindow.h"

#include <QComboBox>
#include <QLineEdit>
#include <QTableWidget>
#include <QTest>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <termios.h>

using namespace JqTest;

namespace {

/// The instrument's end of a pseudo-terminal.
class InstrumentDownload : public testing::Test {
protected:
    void SetUp() override
    {
        const int handle = posix_openpt(O_RDWR | O_NOCTTY);
        ASSERT_TRUE(grantpt(handle) == 0 && unlockpt(handle) == 0) << "no pseudo-terminal";
        instrument.open(handle, QIODevice::WriteOnly | QIODevice::Unbuffered,
                        QFile::AutoCloseHandle);
        devices = {
            {"COM1", "/dev/null"}, {"COM2", folder.path("absent")}, {"COM3", ptsname(handle)}};
    }

    void send(const QDialog& dialog, const QByteArray& piece)
    {
        instrument.write(piece);
        sent += piece;
        ASSERT_TRUE(waitUntil(
            [&] { return showsText(dialog, QString("已接收：%1 字节").arg(sent.size())); }));
    }

    TempFolder folder;
    ModalAnswers answers;
    QFile instrument;
    QList<JqIO::SerialDevice> devices;
    QByteArray sent;
};

} // namespace

TEST_F(InstrumentDownload, BytesSentInUnevenPiecesAreSavedExactly)
{
    Jq::DataDownloadDialog dialog(Jq::DataDownloadDialog::TotalStation, nullptr, devices);
    EXPECT_EQ(editor<QComboBox>(dialog, "端口号：")->count(), 1);
    selectEntry(dialog, "波特率：", "19200");
    press(dialog, "开始下载");
    termios line{};
    tcgetattr(instrument.handle(), &line);
    EXPECT_EQ(cfgetispeed(&line), speed_t(B19200));
    EXPECT_TRUE(JqIO::EnumerateSerialPorts(devices).isEmpty());

    send(dialog, "STN \xB1");
    send(dialog, "\xB1\xC9\xBD\r");
    send(dialog, QByteArray("\nSS\x00\x03\x11\x13\x7F\xFF\r\n", 11) + QByteArray(6000, '7'));
    EXPECT_TRUE(showsText(dialog, "STN 北山\nSS"));
    EXPECT_FALSE(button(dialog, "保存数据")->isEnabled());
    send(dialog, "END\x1A");
    ASSERT_TRUE(waitUntil([&] { return showsText(dialog, "全站仪数据接收完成，共 6024 字节"); }));

    answers.choose(folder.write("a.GT3", "earlier")).choose(folder.path("a.GT3"));
    {
        const FullDisk disk(1000);
        press(dialog, "保存数据");
    }
    EXPECT_EQ(answers.lastBox().text, "无法写入文件：" + folder.path("a.GT3"));
    EXPECT_EQ(folder.read("a.GT3"), "earlier");
    press(dialog, "保存数据");
    EXPECT_EQ(folder.read("a.GT3"), sent);

    Jq::DataDownloadDialog next(Jq::DataDownloadDialog::DigitalLevel, nullptr, devices);
    EXPECT_EQ(editor<QComboBox>(next, "波特率：")->currentText(), "19200");
}

TEST_F(InstrumentDownload, AnEndByteInMidStreamDoesNotCutTheRestOff)
{
    Jq::DataDownloadDialog dialog(Jq::DataDownloadDialog::TotalStation, nullptr, devices);
    press(dialog, "开始下载");
    for (int line = 1; line <= 40; ++line)
        send(dialog, "line " + QByteArray::number(line) + (line == 11 ? "\x04\r\n" : "\r\n"));
    send(dialog, "\x1A\r\n");
    EXPECT_TRUE(waitUntil([&] {
        return showsText(dialog, QString("全站仪数据接收完成，共 %1 字节").arg(sent.size()));
    }));
}

TEST_F(InstrumentDownload, AnUnpluggedInstrumentLeavesWhatArrived)
{
    Jq::DataDownloadDialog dialog(Jq::DataDownloadDialog::DigitalLevel, nullptr, devices);
    press(dialog, "开始下载");
    send(dialog, "abc");
    instrument.close();
    EXPECT_TRUE(waitUntil(
        [&] { return showsText(dialog, "串口连接已断开，共接收 3 字节，数据可能不完整"); }));
    EXPECT_TRUE(button(dialog, "保存数据")->isEnabled());
    press(dialog, "开始下载"); // loses nothing, so nothing is asked
    EXPECT_TRUE(showsText(dialog, "无法打开 COM3"));

    Jq::DataDownloadDialog without(Jq::DataDownloadDialog::DigitalLevel, nullptr, {});
    press(without, "开始下载");
    EXPECT_EQ(answers.lastBox().text, "未检测到可用串口，请检查设备连接。");
}

TEST_F(InstrumentDownload, UnsavedDataAreAskedAboutBeforeTheyGo)
{
    Jq::DataDownloadDialog dialog(Jq::DataDownloadDialog::TotalStation, nullptr, devices);
    dialog.show();
    press(dialog, "开始下载");
    send(dialog, "abc");
    const std::function<void()> ways[] = {
        [&] { QTest::keyClick(&dialog, Qt::Key_Escape); },
        [&] { dialog.close(); },
        [&] {
            press(dialog, "停止");
            press(dialog, "开始下载");
        },
    };
    for (const auto& way : ways) {
        answers.answer(QMessageBox::No);
        way();
        EXPECT_TRUE(answers.lastBox().text.contains("3 字节"));
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_TRUE(showsText(dialog, "已接收：3 字节"));
    }

    answers.choose(folder.path("a.GT3")).choose(folder.path("b.GT3"));
    press(dialog, "保存数据");
    {
        const FullDisk disk(0);
        press(dialog, "保存数据");
    }
    dialog.close();
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(folder.read("a.GT3"), "abc");
}

TEST(AngleTools, PackedAnglesGoThereAndBack)
{
    Jq::DmsConverterDialog dialog;
    dialog.findChildren<QComboBox*>().last()->setCurrentText("度.分秒");
    QLineEdit* latitude = editor<QLineEdit>(dialog, "纬度N:");
    latitude->setText("39.5");
    press(dialog, "-->");
    EXPECT_EQ(dialog.findChildren<QLineEdit*>().last()->text(), "39.300000000000000");
    press(dialog, "<--");
    EXPECT_EQ(latitude->text(), "39.500000000000000");
    QTest::keyClick(latitude, Qt::Key_1);
    EXPECT_EQ(dialog.findChildren<QLineEdit*>().last()->text(), "") << "of the earlier input";
    press(dialog, "-->");
    dialog.findChildren<QComboBox*>().last()->setCurrentText("度.度");
    EXPECT_EQ(dialog.findChildren<QLineEdit*>().last()->text(), "") << "in another notation";
    press(dialog, "-->");
    latitude->setText("北");
    press(dialog, "-->");
    EXPECT_EQ(dialog.findChildren<QLineEdit*>().last()->text(), "");
}

TEST(AngleTools, ATableIsExportedInTheChosenNotation)
{
    const TempFolder folder;
    ModalAnswers answers;
    Jq::BatchAngleFormatDialog dialog;
    answers.choose(
        folder.write("点.csv", "点名,纬度B,经度L,高程H\n\"A,1\",-30.5,120:15:30.5,12.30\n"));
    press(dialog, "导入数据...");
    answers.choose(folder.write("other.csv", "点名,备注\nA,水准\n"));
    press(dialog, "导入数据...");
    EXPECT_EQ(answers.lastBox().title, "没有数据");
    EXPECT_TRUE(showsText(dialog, "有效 1 行，忽略 1 行"));
    selectEntry(dialog, "输出格式:", "度°分′秒″");
    EXPECT_EQ(dialog.findChild<QTableWidget*>()->item(0, 4)->text(), "-030°30′00.00000″");

    answers.choose(folder.path("out.TXT")).choose(folder.path("out.dat"));
    press(dialog, "导出结果...");
    EXPECT_EQ(answers.choosers().last().proposedName, "点_经纬度格式转换.xlsx");
    EXPECT_EQ(folder.read("out.TXT"),
              "点名,纬度B,经度L,高程H\r\n\"A,1\",-030°30′00.00000″,120°15′30.50000″,12.30\r\n");
    press(dialog, "导出结果...");
    EXPECT_EQ(answers.lastBox().title, "导出失败");
}

TEST(AngleTools, ADoubtStaysWhenTheFormatChanges)
{
    const TempFolder folder;
    ModalAnswers answers;
    Jq::BatchAngleFormatDialog dialog;
    answers.choose(
        folder.write("点.csv", "点名,纬度(度分秒),经度(度分秒),高程\nA1,31.1540,117.1703,12.3\n"));
    press(dialog, "导入数据...");
    selectEntry(dialog, "输出格式:", "度.度");
    EXPECT_TRUE(showsText(dialog, "是按十进制度读取的"));
}

TEST(ControlPointExports, TheSampleGoesThroughEveryAction)
{
    const TempFolder folder;
    ModalAnswers answers;
    Jq::HubWindow hub;
    for (const char* name : {"control_point_kml", "control_point_stakeout_export",
                             "huace_cgo_point_pair", "huace_rtk_control_point_pair"}) {
        answers.choose(SamplePath("Jq/exchange/control-points.csv"))
            .choose(folder.path(name + QString(".out")));
        trigger(hub, name);
    }
    EXPECT_EQ(folder.files().size(), 4);
    for (const int input : {2, 4, 6})
        EXPECT_EQ(answers.choosers()[input].folder, folder.path()) << "not where it saved last";
    EXPECT_TRUE(showsText(hub, "U0,北山-2000,"));
    EXPECT_TRUE(showsText(hub, "华测 RTK 控制点对已完成，点数=4，忽略无效行=1"));

    answers.cancelChooser();
    trigger(hub, "control_point_stakeout_export");
    EXPECT_TRUE(showsText(hub, "已取消标准2000和施工展点"));
}
