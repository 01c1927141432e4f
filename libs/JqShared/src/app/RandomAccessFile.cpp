#include "app/RandomAccessFile.h"

#include <cerrno>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace JqShared {
namespace {

template <class Byte, class Transfer>
bool TransferAll(Transfer transfer, int handle, std::uint64_t offset, Byte* data, std::size_t size)
{
    for (std::size_t done = 0; done < size;) {
        const ssize_t count = transfer(handle, data + done, size - done, off_t(offset + done));
        if (count > 0)
            done += count;
        else if (count == 0 || errno != EINTR)
            return false;
    }
    return true;
}

} // namespace

RandomAccessFile::~RandomAccessFile()
{
    Close();
}

bool RandomAccessFile::OpenRead(const std::string& path)
{
    Close();
    m_handle = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); // a pipe must not block
    struct stat status {};
    if (::fstat(m_handle, &status) != 0 || !S_ISREG(status.st_mode))
        Close();
    return IsOpen();
}

bool RandomAccessFile::CreateNew(const std::string& path)
{
    Close();
    m_handle = ::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    return IsOpen();
}

std::uint64_t RandomAccessFile::Size() const
{
    struct stat status {};
    return ::fstat(m_handle, &status) == 0 ? status.st_size : 0;
}

bool RandomAccessFile::Read(std::uint64_t offset, void* data, std::size_t size) const
{
    return TransferAll(::pread, m_handle, offset, static_cast<char*>(data), size);
}

bool RandomAccessFile::Write(std::uint64_t offset, const void* data, std::size_t size) const
{
    return TransferAll(::pwrite, m_handle, offset, static_cast<const char*>(data), size);
}

bool RandomAccessFile::FlushAndClose()
{
    // Some network file systems have no such call; that is no failed write.
    const bool flushed = ::fsync(m_handle) == 0 || errno == EINVAL || errno == ENOTSUP;
    return ::close(std::exchange(m_handle, -1)) == 0 && flushed;
}

void RandomAccessFile::Close()
{
    if (IsOpen())
        ::close(std::exchange(m_handle, -1));
}

} // namespace JqShared
