#pragma once

#include "exchange/SerialPort.h"

#include <QGroupBox>

#include <optional>

class QComboBox;

namespace Jq {

/// Port and line settings, as they were at the last download.
class SerialSettingsGroup : public QGroupBox {
public:
    explicit SerialSettingsGroup(QList<JqIO::SerialDevice> ports);

    std::optional<JqIO::SerialDevice> port() const;
    JqIO::SerialPortSettings settings() const;
    void saveSerialSettings() const;

private:
    void loadSerialSettings();

    QList<JqIO::SerialDevice> m_ports;
    QComboBox* m_port;
    QComboBox* m_baudRate;
    QComboBox* m_parity;
    QComboBox* m_dataBits;
    QComboBox* m_stopBits;
};

} // namespace Jq
