#include "LazDecoder.h"
#include "LazPoint.h"

#include <laszip/laszip_api.h>

#include <cstdlib>
#include <thread>

#include <poll.h>
#include <sys/prctl.h>
#include <unistd.h>

// LazUnpacker.exe FILE FORMAT EXTRA_BYTES: answers each request on its input by the records of
// those points. One byte says beforehand that the file is open. See LazDecoder.
namespace {

using namespace Las;

/// Also ends a file that sends LASzip round in circles.
void EndWithTheReader()
{
    std::thread([] {
        pollfd input{STDIN_FILENO, 0, 0};
        poll(&input, 1, -1);
        std::_Exit(0);
    }).detach();
}

bool Receive(LazRequest& request)
{
    return read(STDIN_FILENO, &request, sizeof request) == sizeof request;
}

void Send(const std::uint8_t* bytes, std::size_t size)
{
    while (size > 0) {
        const ssize_t sent = write(STDOUT_FILENO, bytes, size);
        if (sent <= 0)
            std::_Exit(1);
        bytes += sent;
        size -= std::size_t(sent);
    }
}

void Serve(const char* path, const PointLayout& layout)
{
    const LazHandle laz{{}};
    laszip_BOOL compressed = false;
    laz.Check(laszip_open_reader(laz.Get(), path, &compressed));
    const LazPoint point(laz, layout);
    const std::uint8_t ready = 1;
    Send(&ready, 1);

    // Small enough to stay in the cache, and to be on its way while the next ones are unpacked.
    const std::size_t length = std::size_t(layout.RecordLength());
    Bytes records(std::max<std::size_t>(1, 65536 / length) * length);
    std::uint64_t next = 0;
    for (LazRequest request; Receive(request);) {
        if (request.first != next)
            laz.Check(laszip_seek_point(laz.Get(), laszip_I64(request.first)));
        next = request.first + request.count;
        for (std::uint64_t left = request.count; left > 0;) {
            std::size_t used = 0;
            for (; left > 0 && used < records.size(); --left, used += length) {
                laz.Check(laszip_read_point(laz.Get()));
                point.ToRecord(&records[used]);
            }
            Send(records.data(), used);
        }
    }
}

} // namespace

int main(int count, char** arguments)
{
    if (count != 4)
        return 2;
    prctl(PR_SET_DUMPABLE, 0); // a damaged file is no crash to report
    EndWithTheReader();
    try {
        Serve(arguments[1],
              {.format{std::atoi(arguments[2])}, .extraBytes = std::atoi(arguments[3])});
    } catch (const std::exception&) {
    }
    // Without LASzip's cleaning up, which damage can't be trusted with either.
    std::_Exit(1);
}
