#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

namespace JqIO {

struct SerialPortSettings {
    enum Parity { None, Odd, Even };

    int baudRate = 9600; // 1200 to 19200
    Parity parity = None;
    int dataBits = 8;
    int stopBits = 1;
};

struct SerialDevice {
    QString name; // as the user sees it: "COM1"
    QString path;
};

/// COM1 to COM4 are the built-in ports, COM5 to COM8 USB adapters, COM9 to COM12 USB instruments.
QList<SerialDevice> SystemSerialDevices();

/// Those that can be opened at this moment and have hardware behind them.
QList<SerialDevice> EnumerateSerialPorts(const QList<SerialDevice>& candidates);

/// Whether one is there that this user may not open.
bool HasForbiddenSerialPort(const QList<SerialDevice>& candidates);

/// A serial line that only receives: binary, without flow control, held exclusively with DTR and
/// RTS raised for as long as the object lives.
class SerialPort {
public:
    /// Throws the user's text.
    SerialPort(const SerialDevice& device, const SerialPortSettings& settings);
    ~SerialPort();
    Q_DISABLE_COPY_MOVE(SerialPort)

    /// At most 4095 bytes of what has arrived. Waits up to 100 ms for the first. Throws the user's
    /// text when the device is gone.
    QByteArray Read() const;

private:
    int m_handle;
};

} // namespace JqIO
