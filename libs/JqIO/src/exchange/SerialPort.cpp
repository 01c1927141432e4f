#include "exchange/SerialPort.h"

#include "Errors.h"

#include <QFile>

#include <algorithm>
#include <cerrno>

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

namespace JqIO {
namespace {

constexpr int ReadWaitMs = 100;
constexpr int HandshakeLines = TIOCM_DTR | TIOCM_RTS;

/// -1 and `errno` on failure.
int OpenExclusively(const QString& path)
{
    const int handle =
        ::open(QFile::encodeName(path).constData(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (handle < 0 || ::flock(handle, LOCK_EX | LOCK_NB) == 0)
        return handle;
    ::close(handle);
    errno = EBUSY;
    return -1;
}

speed_t SpeedOf(int baudRate)
{
    switch (baudRate) {
    case 1200:
        return B1200;
    case 2400:
        return B2400;
    case 4800:
        return B4800;
    case 19200:
        return B19200;
    default:
        return B9600;
    }
}

void Configure(int handle, const SerialPortSettings& settings)
{
    termios line{};
    Require(::tcgetattr(handle, &line) == 0, "获取串口配置失败");
    ::cfmakeraw(&line);
    line.c_iflag &= ~(IXOFF | IXANY | INPCK);
    line.c_cflag &= ~(CSIZE | PARENB | PARODD | CSTOPB | CRTSCTS);
    line.c_cflag |= CLOCAL | CREAD | (settings.dataBits == 7 ? CS7 : CS8);
    if (settings.parity != SerialPortSettings::None)
        line.c_cflag |= PARENB | (settings.parity == SerialPortSettings::Odd ? PARODD : 0);
    if (settings.stopBits == 2)
        line.c_cflag |= CSTOPB;
    Require(::cfsetspeed(&line, SpeedOf(settings.baudRate)) == 0 &&
                ::tcsetattr(handle, TCSANOW, &line) == 0,
            "设置串口配置失败");
}

} // namespace

QList<SerialDevice> SystemSerialDevices()
{
    QList<SerialDevice> devices;
    for (const char* kind : {"ttyS", "ttyUSB", "ttyACM"})
        for (int number = 0; number < 4; ++number)
            devices << SerialDevice{QString("COM%1").arg(devices.size() + 1),
                                    QString("/dev/%1%2").arg(kind).arg(number)};
    return devices;
}

QList<SerialDevice> EnumerateSerialPorts(const QList<SerialDevice>& candidates)
{
    QList<SerialDevice> usable;
    for (const SerialDevice& device : candidates) {
        const int handle = OpenExclusively(device.path);
        if (handle < 0)
            continue;
        if (termios line{}; ::tcgetattr(handle, &line) == 0)
            usable << device;
        ::close(handle);
    }
    return usable;
}

bool HasForbiddenSerialPort(const QList<SerialDevice>& candidates)
{
    return std::ranges::any_of(candidates, [](const SerialDevice& device) {
        return ::access(QFile::encodeName(device.path).constData(), R_OK | W_OK) != 0 &&
               errno == EACCES;
    });
}

SerialPort::SerialPort(const SerialDevice& device, const SerialPortSettings& settings)
    : m_handle(OpenExclusively(device.path))
{
    const int failure = errno;
    Require(m_handle >= 0, QString("无法打开 %1，错误码：%2").arg(device.name).arg(failure));
    try {
        Configure(m_handle, settings);
    } catch (...) {
        ::close(m_handle);
        throw;
    }
    ::ioctl(m_handle, TIOCEXCL);
    ::tcflush(m_handle, TCIOFLUSH);
    ::ioctl(m_handle, TIOCMBIS, &HandshakeLines); // not every device has these lines
}

SerialPort::~SerialPort()
{
    ::ioctl(m_handle, TIOCMBIC, &HandshakeLines);
    ::tcflush(m_handle, TCIOFLUSH);
    ::ioctl(m_handle, TIOCNXCL);
    ::close(m_handle);
}

QByteArray SerialPort::Read() const
{
    pollfd port{.fd = m_handle, .events = POLLIN};
    if (::poll(&port, 1, ReadWaitMs) == 0)
        return {};
    char bytes[4095];
    const ssize_t count = ::read(m_handle, bytes, sizeof bytes);
    if (count > 0)
        return {bytes, count};
    Require(count < 0 && (errno == EAGAIN || errno == EINTR), "串口连接已断开");
    return {};
}

} // namespace JqIO
