#include "LazDecoder.h"
#include "LazPoint.h"

#include <laszip/laszip_api.h>

#include <cstdlib>
#include <thread>

#include <poll.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <unistd.h>

// LazUnpacker.exe FILE FORMAT EXTRA_BYTES: serves the requests on its input; see LazDecoder.h. Its
// first answer says that the file is open.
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

void Answer()
{
    if (write(STDOUT_FILENO, "", 1) != 1)
        std::_Exit(1);
}

/// The memory that the reader shares, which has room for what it asks.
std::uint8_t* SharedMemory(std::size_t size)
{
    static void* memory = nullptr;
    static std::size_t mapped = 0;
    if (size > mapped) {
        munmap(memory, mapped);
        memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_POPULATE,
                      LazMemoryFile, 0);
        if (memory == MAP_FAILED)
            std::_Exit(1);
        mapped = size;
    }
    return static_cast<std::uint8_t*>(memory);
}

void Serve(const char* path, const PointLayout& layout)
{
    const LazHandle laz{{}};
    laszip_BOOL compressed = false;
    laz.Check(laszip_open_reader(laz.Get(), path, &compressed));
    const LazPoint point(laz, layout);
    Answer();

    const std::size_t length = std::size_t(layout.RecordLength());
    std::uint64_t next = 0;
    for (LazRequest request; Receive(request); Answer()) {
        std::uint8_t* record = SharedMemory(request.count * length);
        if (request.first != next)
            laz.Check(laszip_seek_point(laz.Get(), laszip_I64(request.first)));
        next = request.first + request.count;
        for (std::uint64_t i = 0; i < request.count; ++i, record += length) {
            laz.Check(laszip_read_point(laz.Get()));
            point.ToRecord(record);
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
