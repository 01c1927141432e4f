#include "LazEncoder.h"

#include "LasFileStructure.h"

#include <laszip/laszip_api.h>

#include <ostream>

namespace Las {
namespace {

/// Takes every byte and every seek, and keeps nothing.
class DiscardingBuffer final : public std::streambuf {
    int_type overflow(int_type byte) override { return traits_type::not_eof(byte); }
    pos_type seekoff(off_type, std::ios::seekdir, std::ios::openmode) override { return 0; }
    pos_type seekpos(pos_type position, std::ios::openmode) override { return position; }
};

} // namespace

LazEncoder::LazEncoder(const PointLayout& layout, const std::string& failure) : m_laz(failure)
{
    m_laz.Check(laszip_request_native_extension(m_laz.Get(), true));
    m_laz.Check(laszip_set_point_type_and_size(m_laz.Get(), laszip_U8(layout.format.id),
                                               laszip_U16(layout.RecordLength())));
}

LazEncoder::~LazEncoder()
{
    if (!m_stream)
        return;
    // LASzip frees its megabytes of tables only after it has written its last bytes, which a full
    // disk wouldn't let it do.
    DiscardingBuffer nowhere;
    std::streambuf* const file = m_stream->rdbuf(&nowhere);
    laszip_close_writer(m_laz.Get());
    m_stream->rdbuf(file);
}

VariableRecord LazEncoder::DescribingRecord() const
{
    laszip_U8* bytes = nullptr; // stays the handle's
    laszip_U32 size = 0;
    m_laz.Check(laszip_create_laszip_vlr(m_laz.Get(), &bytes, &size));
    return {LaszipUserId, LaszipRecordId, "LASzip", Bytes(bytes + RecordHeaderSize, bytes + size)};
}

void LazEncoder::Start(std::ostream& stream)
{
    m_stream = &stream;
    m_laz.Check(laszip_open_writer_stream(m_laz.Get(), stream, true, true));
}

void LazEncoder::Encode(const PointBlock& block)
{
    LazPoint point(m_laz, block.Layout());
    for (std::size_t i = 0, size = block.Size(); i < size; ++i) {
        point.FromRecord(block.Record(i));
        m_laz.Check(laszip_write_point(m_laz.Get()));
    }
}

void LazEncoder::Finish()
{
    m_laz.Check(laszip_close_writer(m_laz.Get()));
    m_stream = nullptr;
}

} // namespace Las
