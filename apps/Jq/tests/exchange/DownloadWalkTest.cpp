#include "Walk.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "exchange/DataDownloadDialog.h"
#include "files/TextFile.h"

#include <QComboBox>
#include <QPlainTextEdit>
#include <QTest>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <map>

using namespace JqTest;

namespace {

/// Two instruments are read out again and again, with pauses, loose cables and full disks. Each
/// file must hold one download, byte for byte, and what is in none goes only after a question.
class DownloadDay : public Walk {
public:
    explicit DownloadDay(unsigned day) : Walk(&answers), mode(Jq::DataDownloadDialog::Mode(day % 2))
    {
        JqShared::SetProgramDirectory(folder.path());
        plug(0);
        plug(1);
        open();
        step("下载", 4, [this] {
            start();
            finish();
        });
        step("开始下载", 2, [this] { start(); });
        step("仪器发送", 5, [this] { send(); });
        step("仪器发送完毕", 3, [this] { finish(); });
        step("停止", 2, [this] { stop(); });
        step("保存数据", 4, [this] { save(); });
        step("换设置", 2, [this] { change(); });
        step("拔插电缆", 1, [this] { plugOrPull(pick(2)); });
        step("关闭，再打开", 3, [this] { reopen(); });
    }
    ~DownloadDay() override
    {
        dialog.reset();
        JqShared::SetProgramDirectory({});
    }

private:
    static inline const std::array<QByteArray, 6> pieces{
        "STN 101,1.520\r",
        "\nSS \xB1",
        "\xB1\xC9\xBD 90.3015\r\n",
        "\n",
        "\r\n",
        QByteArray("SD\x00\x03\x11\x13\x7F\xFF\r\n", 10) + QByteArray(5000, '7')};

    // The cables

    /// A port keeps its name when another cable is plugged in.
    QString pathOf(int port) const { return folder.path(QString("line%1").arg(port)); }

    void plug(int port)
    {
        const int handle = posix_openpt(O_RDWR | O_NOCTTY);
        ASSERT_TRUE(grantpt(handle) == 0 && unlockpt(handle) == 0) << "no pseudo-terminal";
        ASSERT_TRUE(QFile::link(ptsname(handle), pathOf(port)));
        instruments[port].open(handle, QIODevice::WriteOnly | QIODevice::Unbuffered,
                               QFile::AutoCloseHandle);
    }

    void plugOrPull(int port)
    {
        note(QString("COM%1").arg(port + 1));
        if (!instruments[port].isOpen())
            return plug(port);
        instruments[port].close();
        QFile::remove(pathOf(port));
        if (busy && port == line)
            expectEnd(QString("串口连接已断开，共接收 %1 字节").arg(received.size()));
    }

    /// Nobody hears an instrument before the start.
    void send(int port, const QByteArray& piece)
    {
        instruments[port].write(piece);
        if (!busy || port != line)
            return note("(unheard)");
        received += piece;
        isSaved = false;
    }

    void send()
    {
        const int port = busy && !oneIn(6) ? line : int(pick(2));
        if (!instruments[port].isOpen())
            return note("(no cable)");
        const bool isHeard = busy && port == line; // the last piece would fill a line unheard
        send(port, pieces[pick(pieces.size() - !isHeard)]);
        EXPECT_TRUE(waitUntil([&] { return showsCount(); }));
        if (oneIn(8))
            QTest::qWait(120); // as long as it takes the program to look for an end
    }

    void finish()
    {
        if (!busy)
            return note("(unheard)");
        send(line, oneIn(3) ? "END\x04\r\nSTN 102\r\n" : "END");
        send(line, "\x1A\r\n");
        expectEnd(QString("%1数据接收完成，共 %2 字节")
                      .arg(mode == Jq::DataDownloadDialog::TotalStation ? "全站仪" : "电子水准仪")
                      .arg(received.size()));
    }

    void expectEnd(const QString& status)
    {
        busy = false;
        EXPECT_TRUE(waitUntil([&] { return showsText(*dialog, status); }, std::chrono::seconds(10)))
            << status.toStdString();
    }

    // The dialog

    void open()
    {
        dialog = std::make_unique<Jq::DataDownloadDialog>(
            mode, nullptr, QList<JqIO::SerialDevice>{{"COM1", pathOf(0)}, {"COM2", pathOf(1)}});
        dialog->show();
        received.clear();
        isSaved = true;
        QStringList listed;
        for (int port = 0; port < 2; ++port)
            if (instruments[port].isOpen())
                listed << QString("COM%1").arg(port + 1);
        auto* ports = editor<QComboBox>(*dialog, "端口号：");
        EXPECT_EQ(ports->count(), listed.size());
        for (int i = 0; i < listed.size(); ++i)
            EXPECT_TRUE(ports->itemText(i).startsWith(listed[i]));
        EXPECT_EQ(ports->currentText().left(4),
                  listed.contains(lastPort) ? lastPort : listed.value(0));
        EXPECT_EQ(editor<QComboBox>(*dialog, "波特率：")->currentText(), lastRate);
    }

    void reopen()
    {
        expectQuestion(!isSaved, [&] {
            oneIn(2) ? void(dialog->close()) : QTest::keyClick(dialog.get(), Qt::Key_Escape);
        });
        EXPECT_EQ(dialog->isVisible(), !agreed);
        if (!agreed)
            return;
        busy = false;
        dialog.reset();
        mode = Jq::DataDownloadDialog::Mode(pick(2));
        open();
    }

    void change()
    {
        if (auto* ports = editor<QComboBox>(*dialog, "端口号：");
            ports->isEnabled() && ports->count())
            ports->setCurrentIndex(int(pick(ports->count())));
        selectEntry(*dialog, "波特率：", any(QStringList{"1200", "9600", "19200"}));
    }

    void start()
    {
        const QString port = editor<QComboBox>(*dialog, "端口号：")->currentText().left(4);
        const int number = port.right(1).toInt() - 1;
        const bool canOpen = !port.isEmpty() && instruments[number].isOpen();
        note(port);
        expectQuestion(canOpen && !isSaved, [&] { press(*dialog, "开始下载"); });
        if (!canOpen || !agreed)
            return;
        busy = true;
        line = number;
        received.clear();
        isSaved = true;
        lastPort = port;
        lastRate = editor<QComboBox>(*dialog, "波特率：")->currentText();
    }

    void stop()
    {
        press(*dialog, "停止");
        busy = false;
        EXPECT_TRUE(showsText(*dialog, QString("已停止，共接收 %1 字节").arg(received.size())));
    }

    void save()
    {
        if (!button(*dialog, "保存数据")->isEnabled())
            return note("(disabled)");
        if (oneIn(5)) {
            answers.cancelChooser();
            return press(*dialog, "保存数据");
        }
        const QString path = folder.path(any(QStringList{"甲.GT3", "乙.GT3", "丙.DL1"}));
        answers.choose(path);
        if (oneIn(5)) {
            const FullDisk disk(0);
            press(*dialog, "保存数据");
            EXPECT_EQ(answers.lastBox().text, "无法写入文件：" + path);
            return;
        }
        press(*dialog, "保存数据");
        isSaved = true;
        files[path] = received;
    }

    // Questions

    bool agreesTo(const QString& question) override
    {
        EXPECT_TRUE(question.contains(QString("%1 字节").arg(received.size())));
        ++questions;
        if (busy) // the instrument doesn't wait for an answer
            send(line, pieces[0]);
        return agreed = Walk::agreesTo(question);
    }

    void expectQuestion(bool isNeeded, const std::function<void()>& work)
    {
        questions = 0;
        agreed = true;
        work();
        EXPECT_EQ(questions, isNeeded) << "questions";
        EXPECT_TRUE(agreed || waitUntil([&] { return showsCount(); }));
    }

    // What is shown

    bool showsCount() const
    {
        return showsText(*dialog, QString("已接收：%1 字节").arg(received.size()));
    }

    void check() override
    {
        EXPECT_TRUE(showsCount()) << received.size();
        EXPECT_EQ(button(*dialog, "开始下载")->isEnabled(), !busy);
        EXPECT_EQ(button(*dialog, "停止")->isEnabled(), busy);
        EXPECT_EQ(button(*dialog, "保存数据")->isEnabled(), !busy && !received.isEmpty());
        const QString shown = dialog->findChild<QPlainTextEdit*>()->toPlainText();
        const QString text = JqIO::DecodeGbk(received).replace("\r\n", "\n").replace('\r', '\n');
        expectNear("字", shown.size(), text.size(), 0);
        EXPECT_EQ(shown, text);
        for (const auto& [path, bytes] : files)
            EXPECT_EQ(ReadBytes(path), bytes) << path.toStdString();
    }

    TempFolder folder;
    ModalAnswers answers;
    std::array<QFile, 2> instruments;
    Jq::DataDownloadDialog::Mode mode;
    std::unique_ptr<Jq::DataDownloadDialog> dialog;
    std::map<QString, QByteArray> files;
    QString lastPort, lastRate = "9600";
    QByteArray received;
    bool isSaved = true; // or there is nothing to save
    bool busy = false;
    int line = 0; // the port of the download
    int questions = 0;
    bool agreed = true;
};

TEST(DownloadWalk, EachFileHoldsOneDownload)
{
    TakeWalks<DownloadDay>({.walks = 8, .steps = 12});
}

} // namespace
