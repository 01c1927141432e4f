#include "exchange/SerialSettingsGroup.h"

#include "app/LastDirectory.h"
#include "forms/Layouts.h"

#include <QComboBox>

namespace Jq {
namespace {

/// The object name is the key under which the choice is remembered.
QComboBox* MakeList(const char* key, const QStringList& entries)
{
    auto* list = new QComboBox;
    list->setObjectName(key);
    list->addItems(entries);
    return list;
}

} // namespace

SerialSettingsGroup::SerialSettingsGroup(QList<JqIO::SerialDevice> ports)
    : QGroupBox("串口设置"), m_ports(std::move(ports)), m_port(MakeList("Comm/PortName", {})),
      m_baudRate(MakeList("Comm/BaudRate", {"1200", "2400", "4800", "9600", "19200"})),
      m_parity(MakeList("Comm/Parity", {"无校验", "奇校验", "偶校验"})),
      m_dataBits(MakeList("Comm/DataBits", {"8", "7"})),
      m_stopBits(MakeList("Comm/StopBits", {"1", "2"}))
{
    for (const JqIO::SerialDevice& device : std::as_const(m_ports))
        m_port->addItem(device.name + "  " + device.path, device.name);
    m_baudRate->setCurrentText("9600");
    setLayout(RoVuzizUi::Form({{"端口号：", m_port},
                               {"波特率：", m_baudRate},
                               {"校验位：", m_parity},
                               {"数据位：", m_dataBits},
                               {"停止位：", m_stopBits}}));
    loadSerialSettings();
}

std::optional<JqIO::SerialDevice> SerialSettingsGroup::port() const
{
    return m_ports.isEmpty() ? std::nullopt : std::optional(m_ports[m_port->currentIndex()]);
}

JqIO::SerialPortSettings SerialSettingsGroup::settings() const
{
    return {.baudRate = m_baudRate->currentText().toInt(),
            .parity = JqIO::SerialPortSettings::Parity(m_parity->currentIndex()),
            .dataBits = m_dataBits->currentText().toInt(),
            .stopBits = m_stopBits->currentText().toInt()};
}

void SerialSettingsGroup::loadSerialSettings()
{
    const QSettings store = JqShared::OpenLastDirectorySettings();
    if (const int index = m_port->findData(store.value(m_port->objectName())); index >= 0)
        m_port->setCurrentIndex(index);
    for (QComboBox* list : {m_baudRate, m_parity, m_dataBits, m_stopBits})
        if (const int index = store.value(list->objectName(), -1).toInt();
            index >= 0 && index < list->count())
            list->setCurrentIndex(index);
}

void SerialSettingsGroup::saveSerialSettings() const
{
    QSettings store = JqShared::OpenLastDirectorySettings();
    store.setValue(m_port->objectName(), m_port->currentData());
    for (const QComboBox* list : {m_baudRate, m_parity, m_dataBits, m_stopBits})
        store.setValue(list->objectName(), list->currentIndex());
}

} // namespace Jq
