#include "LazDecoder.h"

#include <cerrno>
#include <csignal>
#include <filesystem>

#include <fcntl.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Las {
namespace {

/// Starts the program with the socket as its input and output, and no other open file.
int Start(const std::vector<std::string>& command, int socket, pid_t& process)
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
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    const int failure =
        posix_spawn(&process, arguments[0], &files, nullptr, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    return failure;
}

} // namespace

LazDecoder::Unpacker::Unpacker(const std::string& path, const PointLayout& layout)
{
    const auto program =
        std::filesystem::read_symlink("/proc/self/exe").replace_filename("LazUnpacker.exe");
    int ends[2];
    int failure = socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) ? errno : 0;
    if (!failure) {
        failure = Start(
            {program, path, std::to_string(layout.format.id), std::to_string(layout.extraBytes)},
            ends[1], m_process);
        close(ends[1]);
        m_socket = ends[0];
    }
    if (failure) {
        close(m_socket);
        throw Error("无法启动 LAZ 解包程序 " + program.string() + "（" + std::strerror(failure) +
                    "），不能读取：" + path);
    }
}

LazDecoder::Unpacker::~Unpacker()
{
    close(m_socket);
    kill(m_process, SIGKILL);
    while (waitpid(m_process, nullptr, 0) < 0 && errno == EINTR)
        continue;
}

bool LazDecoder::Unpacker::Send(const LazRequest& request)
{
    return send(m_socket, &request, sizeof request, MSG_NOSIGNAL) == sizeof request;
}

bool LazDecoder::Unpacker::Receive(std::uint8_t* target, std::size_t size)
{
    while (size > 0) {
        const ssize_t received = recv(m_socket, target, size, MSG_WAITALL);
        if (received > 0) {
            target += received;
            size -= std::size_t(received);
        } else if (received == 0 || errno != EINTR) {
            return false;
        }
    }
    return true;
}

LazDecoder::LazDecoder(const std::string& path, const PointLayout& layout)
    : m_path(path), m_unpacker(path, layout)
{
    std::uint8_t ready = 0;
    Require(m_unpacker.Receive(&ready, 1));
}

void LazDecoder::Decode(std::uint64_t first, PointBlock& block)
{
    Require(m_unpacker.Send({first, block.Size()}) &&
            m_unpacker.Receive(block.Record(0), block.RawBytes().size()));
}

void LazDecoder::Require(bool answered) const
{
    if (!answered)
        throw Error("LAZ 压缩数据已损坏或不完整：" + m_path);
}

} // namespace Las
