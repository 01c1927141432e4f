#include "exchange/DataDownloadDialog.h"

#include "exchange/SerialSettingsGroup.h"
#include "files/AtomicFile.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "forms/Questions.h"
#include "jobs/BackgroundJob.h"
#include "text/Utf8.h"

#include <QLabel>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QStringDecoder>

namespace Jq {
namespace {

using namespace RoVuzizUi;

struct DownloadEnd {
    bool complete = false; // else the user stopped, or there is a problem
    QString problem = {};
};

/// Tells by the end byte and the silence after it that the instrument has finished. A spoiled byte
/// in mid-stream may look like an end, and some instruments send one after each job.
class EndOfTransfer {
public:
    /// What a read of 100 ms brought.
    bool IsReachedWith(const QByteArray& chunk)
    {
        if (chunk.isEmpty())
            return m_seen && ++m_quietReads >= (m_isLast ? 1 : QuietReadsInMidText);
        m_quietReads = 0;
        if (const QByteArray text = chunk.trimmed(); !text.isEmpty())
            m_isLast = text.endsWith('\x1A') || text.endsWith('\x04');
        m_seen |= chunk.contains('\x1A') || chunk.contains('\x04');
        return false;
    }

private:
    static constexpr int QuietReadsInMidText = 20;
    bool m_seen = false;
    bool m_isLast = false; // at most a line end has followed
    int m_quietReads = 0;
};

/// Hands on what arrives until the instrument ends or the user stops.
DownloadEnd Receive(const JqIO::SerialPort& port, const JqShared::CancelCallback& canceled,
                    const std::function<void(const QByteArray&)>& deliver)
{
    EndOfTransfer end;
    while (!canceled()) {
        QByteArray chunk;
        if (std::string problem; !JqShared::Attempt(&problem, [&] { chunk = port.Read(); }))
            return {.problem = ToQString(problem)};
        if (!chunk.isEmpty())
            deliver(chunk);
        if (end.IsReachedWith(chunk))
            return {.complete = true};
    }
    return {};
}

} // namespace

struct DataDownloadDialog::Impl {
    QString instrument;
    QString suffix;
    QList<JqIO::SerialDevice> devices;
    SerialSettingsGroup* settings;
    QPushButton* start = new QPushButton("开始下载");
    QPushButton* stop = new QPushButton("停止");
    QPushButton* save = new QPushButton("保存数据");
    QLabel* status = new QLabel("就绪，请点击「开始下载」接收仪器数据");
    QLabel* counter = new QLabel("已接收：0 字节");
    QPlainTextEdit* view = new QPlainTextEdit;
    QByteArray received{};
    bool isSaved = true;
    QStringDecoder decoder{"GB18030"}; // remembers a character that a chunk cuts in two
    std::unique_ptr<JqIO::SerialPort> port{};
    JqShared::BackgroundJob reader{};
};

DataDownloadDialog::DataDownloadDialog(Mode mode, QWidget* parent,
                                       const QList<JqIO::SerialDevice>& devices)
    : QDialog(parent), m(new Impl{mode == TotalStation ? "全站仪" : "电子水准仪",
                                  mode == TotalStation ? "GT3" : "DL1", devices,
                                  new SerialSettingsGroup(JqIO::EnumerateSerialPorts(devices))})
{
    setWindowTitle(mode == TotalStation ? "下载全站仪数据" : "下载电子水准仪数据");
    resize(680, 560);
    m->status->setWordWrap(true);
    m->view->setReadOnly(true);
    m->view->setUndoRedoEnabled(false);
    m->view->setLineWrapMode(QPlainTextEdit::NoWrap);
    m->view->setPlaceholderText("接收到的仪器原始数据将显示在此处…");
    setLayout(Column({
        m->settings,
        Row({m->start, m->stop, m->save, Stretch()}),
        Row({Grow(m->status), m->counter}),
        Grow(m->view),
    }));
    setDownloading(false);
    connect(m->start, &QPushButton::clicked, this, &DataDownloadDialog::onStartDownload);
    connect(m->save, &QPushButton::clicked, this, &DataDownloadDialog::onSaveData);
    connect(m->stop, &QPushButton::clicked, this, [this] {
        m->reader.cancel();
        m->reader.waitForFinished();
    });
}

DataDownloadDialog::~DataDownloadDialog() = default;

void DataDownloadDialog::reject()
{
    if (mayDropData())
        QDialog::reject();
}

/// Whoever has cleared the instrument can't download them again.
bool DataDownloadDialog::mayDropData()
{
    return m->isSaved || MayDiscard(this, windowTitle(),
                                    {QString("%1 字节已接收的数据").arg(m->received.size())});
}

void DataDownloadDialog::setDownloading(bool busy)
{
    m->settings->setEnabled(!busy);
    m->start->setEnabled(!busy);
    m->stop->setEnabled(busy);
    m->save->setEnabled(!busy && !m->received.isEmpty());
}

void DataDownloadDialog::onStartDownload()
{
    const auto device = m->settings->port();
    if (!device) {
        QMessageBox::warning(this, "提示",
                             JqIO::HasForbiddenSerialPort(m->devices)
                                 ? "找到了串口，但当前用户无权使用。请让管理员把您的用户加入 "
                                   "dialout 组，重新登录后再试。"
                                 : "未检测到可用串口，请检查设备连接。");
        return;
    }
    const auto open = [&] {
        m->port = std::make_unique<JqIO::SerialPort>(*device, m->settings->settings());
    };
    if (std::string error; !JqShared::Attempt(&error, open))
        return m->status->setText(ToQString(error));
    if (!mayDropData())
        return m->port.reset();

    m->settings->saveSerialSettings();
    m->received.clear();
    m->isSaved = true;
    m->decoder.resetState();
    m->view->clear();
    m->status->setText(QString("正在从%1接收数据…").arg(m->instrument));
    m->counter->setText("已接收：0 字节");
    setDownloading(true);
    m->reader.start(
        [this, port = m->port.get()](const JqShared::JobControl& control) {
            return Receive(*port, control.canceled, [&](const QByteArray& chunk) {
                control.post([this, chunk] { onSerialDataReceived(chunk); });
            });
        },
        [this](const DownloadEnd& end) { onDownloadEnded(end.complete, end.problem); });
}

void DataDownloadDialog::onSerialDataReceived(const QByteArray& chunk)
{
    // A CR LF that two chunks share is one line break.
    const bool continuesBreak = m->received.endsWith('\r') && chunk.startsWith('\n');
    m->received += chunk;
    m->isSaved = false;
    m->view->moveCursor(QTextCursor::End);
    m->view->insertPlainText(m->decoder(chunk.mid(continuesBreak)));
    m->counter->setText(QString("已接收：%1 字节").arg(m->received.size()));
}

void DataDownloadDialog::onDownloadEnded(bool complete, const QString& problem)
{
    m->port.reset();
    setDownloading(false);
    m->status->setText(
        complete ? QString("%1数据接收完成，共 %2 字节").arg(m->instrument).arg(m->received.size())
        : problem.isEmpty()
            ? QString("已停止，共接收 %1 字节").arg(m->received.size())
            : QString("%1，共接收 %2 字节，数据可能不完整").arg(problem).arg(m->received.size()));
}

void DataDownloadDialog::onSaveData()
{
    const QString path =
        ChooseSaveFile(this, {.title = "保存下载数据",
                              .filter = QString("%1 文件 (*.%1);;所有文件 (*.*)").arg(m->suffix),
                              .fallback = QString("拓普康%1.%2").arg(m->instrument, m->suffix)});
    if (path.isEmpty())
        return;
    if (JqIO::SaveFile(path, m->received) != JqIO::SaveOutcome::Saved) {
        QMessageBox::warning(this, "错误", "无法写入文件：" + path);
        return; // an earlier copy is still there
    }
    m->isSaved = true;
    m->status->setText("数据已保存至：" + path);
}

} // namespace Jq
