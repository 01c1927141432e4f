#include "LazDecoder.h"

#include <cerrno>
#include <csignal>
#include <filesystem>
#include <new>

#include <fcntl.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Las {
namespace {

/// Starts the program with the socket as its input and output, the memory, and no other open file.
int Start(const std::vector<std::string>& command, int socket, int memory, pid_t& process)
{
    std::vector<char*> arguments;
    for (const std::string& argument : command)
        arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, socket, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, socket, STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_adddup2(&files, memory, LazMemoryFile);
    posix_spawn_file_actions_addclosefrom_np(&files, LazMemoryFile + 1);
    const int failure =
        posix_spawn(&process, arguments[0], &files, nullptr, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    return failure;
}

} // namespace

LazDecoder::Unpacker::Unpacker(const std::string& path, const PointLayout& layout)
{
    const std::string program =
        std::filesystem::read_symlink("/proc/self/exe").replace_filename("LazUnpacker.exe");
    int ends[2] = {-1, -1};
    int failure = 0;
    m_memoryFile = memfd_create("LAZ", MFD_CLOEXEC | MFD_ALLOW_SEALING);
    // The seal, since memory that shrank under this program would end it.
    if (m_memoryFile < 0 || fcntl(m_memoryFile, F_ADD_SEALS, F_SEAL_SHRINK) ||
        socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends))
        failure = errno;
    else
        failure = Start(
            {program, path, std::to_string(layout.format.id), std::to_string(layout.extraBytes)},
            ends[1], m_memoryFile, m_process);
    close(ends[1]);
    m_socket = ends[0];
    if (failure) {
        close(m_socket);
        close(m_memoryFile);
        throw Error("无法启动 LAZ 解包程序 " + program + "（" + std::strerror(failure) +
                    "），不能读取：" + path);
    }
}

LazDecoder::Unpacker::~Unpacker()
{
    munmap(m_memory, m_size);
    close(m_memoryFile);
    close(m_socket);
    kill(m_process, SIGKILL);
    while (waitpid(m_process, nullptr, 0) < 0 && errno == EINTR)
        continue;
}

const std::uint8_t* LazDecoder::Unpacker::Share(std::size_t size)
{
    if (size > m_size) {
        void* const memory =
            ftruncate(m_memoryFile, off_t(size))
                ? MAP_FAILED
                : mmap(nullptr, size, PROT_READ, MAP_SHARED | MAP_POPULATE, m_memoryFile, 0);
        if (memory == MAP_FAILED)
            throw std::bad_alloc();
        munmap(m_memory, m_size);
        m_memory = static_cast<std::uint8_t*>(memory);
        m_size = size;
    }
    return m_memory;
}

void LazDecoder::Unpacker::Ask(const LazRequest& request)
{
    send(m_socket, &request, sizeof request, MSG_NOSIGNAL); // one that has ended won't answer
}

bool LazDecoder::Unpacker::AwaitAnswer()
{
    char answer;
    ssize_t received;
    do
        received = recv(m_socket, &answer, 1, 0);
    while (received < 0 && errno == EINTR);
    return received == 1;
}

LazDecoder::LazDecoder(const std::string& path, const Header& header)
    : m_path(path), m_pointCount(header.pointCount), m_recordLength(header.layout.RecordLength()),
      m_unpacker(path, header.layout)
{
    AwaitAnswer();
}

void LazDecoder::Decode(std::uint64_t first, PointBlock& block)
{
    // Whoever reads in order has the unpacker work ahead, a block at a time. Others come and go,
    // and new memory is slow at first: they get by with little of it.
    constexpr std::uint64_t littleMemory = 256 << 10;
    const bool inOrder = first == m_next;
    const std::uint64_t step = inOrder ? block.Size() : littleMemory / m_recordLength;
    m_next = first + block.Size();
    const std::uint64_t end = inOrder ? m_pointCount : m_next;
    for (std::uint64_t at = first; at < m_next; at += step) {
        const LazRequest request{at, std::min(step, m_next - at)};
        if (m_asked != request)
            Ask(request);
        AwaitAnswer();
        const std::size_t size = request.count * m_recordLength;
        std::memcpy(block.Record(at - first), m_unpacker.Share(size), size);
        if (const std::uint64_t next = at + request.count; next < end)
            Ask({next, std::min(step, end - next)});
    }
}

void LazDecoder::Ask(const LazRequest& request)
{
    if (m_asked.count)
        AwaitAnswer(); // the reader went on elsewhere
    m_unpacker.Share(request.count * m_recordLength);
    m_unpacker.Ask(request);
    m_asked = request;
}

void LazDecoder::AwaitAnswer()
{
    m_asked = {};
    if (!m_unpacker.AwaitAnswer())
        throw Error("LAZ 压缩数据已损坏或不完整：" + m_path);
}

} // namespace Las
