#pragma once

#include "exchange/SerialPort.h"

#include <QDialog>

#include <memory>

namespace Jq {

/// Receives what an instrument sends over a serial line, shows it and saves it byte for byte.
/// It stops by itself at the instrument's end-of-transmission byte.
class DataDownloadDialog : public QDialog {
    Q_OBJECT
public:
    enum Mode { TotalStation, DigitalLevel };

    explicit DataDownloadDialog(
        Mode mode, QWidget* parent = nullptr,
        const QList<JqIO::SerialDevice>& devices = JqIO::SystemSerialDevices());
    ~DataDownloadDialog() override;

    /// Also what Esc and the window's cross do: asks before unsaved data are lost.
    void reject() override;

private:
    bool mayDropData();
    void onStartDownload();
    void onSerialDataReceived(const QByteArray& chunk);
    void onDownloadEnded(bool complete, const QString& problem);
    void onSaveData();
    void setDownloading(bool busy);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Jq
