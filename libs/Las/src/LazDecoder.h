#pragma once

#include "LasHeader.h"
#include "LasPointBlock.h"

#include <sys/types.h>

// The points of a LAZ file, unpacked by a program of its own. Not for use outside the kit.
namespace Las {

/// What the unpacker is asked for. It puts the records at the start of the shared memory, its open
/// file number `LazMemoryFile`, and answers with one byte.
struct LazRequest {
    std::uint64_t first = 0;
    std::uint64_t count = 0;

    bool operator==(const LazRequest&) const = default;
};
inline constexpr int LazMemoryFile = 3;

/// Damage inside the packed bytes can make LASzip crash or write over its memory. So it runs in
/// LazUnpacker.exe, beside the running program, and whatever happens there is an Error here. The
/// unpacker ends with this object, and also when the running program is killed.
///
/// While the program works on a block, the unpacker is busy with the next one, if the last two were
/// read in order.
class LazDecoder {
public:
    LazDecoder(const std::string& path, const Header& header);
    /// Fills the block, which has the file's layout, from point `first` on.
    void Decode(std::uint64_t first, PointBlock& block);

private:
    class Unpacker {
    public:
        Unpacker(const std::string& path, const PointLayout& layout);
        ~Unpacker();
        Unpacker(const Unpacker&) = delete;
        Unpacker& operator=(const Unpacker&) = delete;

        /// Gives a place for so many bytes from the unpacker.
        const std::uint8_t* Share(std::size_t size);
        void Ask(const LazRequest& request);
        /// False when it has ended instead.
        bool AwaitAnswer();

    private:
        int m_socket = -1;
        int m_memoryFile = -1;
        std::uint8_t* m_memory = nullptr;
        std::size_t m_size = 0;
        pid_t m_process = 0;
    };

    void AwaitAnswer();
    void Ask(const LazRequest& request);

    std::string m_path;
    std::uint64_t m_pointCount;
    std::uint64_t m_recordLength;
    Unpacker m_unpacker;
    LazRequest m_asked;                // still to be answered; empty when nothing is
    std::uint64_t m_next = UINT64_MAX; // behind the last block
};

} // namespace Las
