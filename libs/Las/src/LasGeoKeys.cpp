#include "LasGeoKeys.h"

#include <gdal_frmts.h>
#include <gdal_priv.h>
#include <ogr_spatialref.h>

#include <mutex>

namespace Las {
namespace {

using std::uint16_t;
using std::uint32_t;

enum Tag : uint16_t { KeyDirectory = 34735, DoubleParameters = 34736, TextParameters = 34737 };
enum TagType : uint16_t { Text = 2, Short = 3, Double = 12 };
constexpr std::size_t EntrySize = 12;

std::size_t SizeOf(uint16_t type)
{
    return type == Double ? 8 : type == Short ? 2 : 1;
}

struct TiffEntry {
    uint16_t tag;
    uint16_t type;
    Bytes data;
};

/// A name in GDAL's memory file system, unique while the object lives.
class MemoryTiff {
public:
    MemoryTiff() : m_path(CPLSPrintf("/vsimem/las-keys-%p.tif", static_cast<void*>(this)))
    {
        static std::once_flag once;
        std::call_once(once, GDALRegister_GTiff);
    }
    ~MemoryTiff()
    {
        VSIUnlink(Path());
        VSIUnlink((m_path + ".aux.xml").c_str());
    }
    const char* Path() const { return m_path.c_str(); }

private:
    std::string m_path;
};

/// Without the keys numbered 0 that some writers pad with, and counted anew.
Bytes CleanKeyDirectory(const Bytes& stored)
{
    constexpr std::size_t keySize = 8; // the directory's own header is as long
    Bytes keys(stored.begin(), stored.begin() + keySize);
    const std::size_t count =
        std::min<std::size_t>(Load<uint16_t>(&stored[6]), stored.size() / keySize - 1);
    for (std::size_t i = 1; i <= count; ++i) {
        const std::uint8_t* key = &stored[i * keySize];
        if (Load<uint16_t>(key) != 0)
            keys.insert(keys.end(), key, key + keySize);
    }
    Store(&keys[6], uint16_t(keys.size() / keySize - 1));
    return keys;
}

Bytes BuildTiff(const std::vector<TiffEntry>& geoEntries)
{
    // Width, height, bits, compression, colour model, where the pixel is, rows, its size. Any byte
    // serves as the pixel.
    std::vector<TiffEntry> entries;
    for (const uint16_t tag : {256, 257, 258, 259, 262, 273, 278, 279})
        entries.push_back({tag, Short, {std::uint8_t(tag == 258 ? 8 : 1), 0}});
    entries.insert(entries.end(), geoEntries.begin(), geoEntries.end());

    Bytes tiff = {'I', 'I', 42, 0, 8, 0, 0, 0, std::uint8_t(entries.size()), 0};
    std::size_t at = tiff.size();
    tiff.resize(at + entries.size() * EntrySize + 4);
    for (const auto& [tag, type, data] : entries) {
        Store(&tiff[at], tag);
        Store(&tiff[at + 2], type);
        Store(&tiff[at + 4], uint32_t(data.size() / SizeOf(type)));
        if (data.size() <= 4) {
            std::ranges::copy(data, &tiff[at + 8]);
        } else {
            Store(&tiff[at + 8], uint32_t(tiff.size()));
            tiff.insert(tiff.end(), data.begin(), data.end());
        }
        at += EntrySize;
    }
    return tiff;
}

std::vector<TiffEntry> GeoEntries(const Header& header)
{
    const auto* keys = header.FindRecord(ProjectionUserId, KeyDirectory);
    if (!keys || keys->data.size() < 16)
        return {};
    std::vector<TiffEntry> entries = {{KeyDirectory, Short, CleanKeyDirectory(keys->data)}};
    const auto* doubles = header.FindRecord(ProjectionUserId, DoubleParameters);
    if (doubles && doubles->data.size() >= sizeof(double))
        entries.push_back({DoubleParameters, Double, doubles->data});
    if (const auto* texts = header.FindRecord(ProjectionUserId, TextParameters)) {
        // LAS parts the texts by zeros, GeoTIFF by bars.
        Bytes data = texts->data;
        std::ranges::replace(data, 0, '|');
        data.push_back(0);
        entries.push_back({TextParameters, Text, data});
    }
    return entries;
}

} // namespace

std::string GeoKeysToWkt(const Header& header)
{
    const auto entries = GeoEntries(header);
    if (entries.empty())
        return {};
    Bytes tiff = BuildTiff(entries);
    const MemoryTiff file;
    VSIFCloseL(VSIFileFromMemBuffer(file.Path(), tiff.data(), tiff.size(), FALSE));

    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    const CPLConfigOptionSetter withHeights("GTIFF_REPORT_COMPD_CS", "YES", false);
    const char* const drivers[] = {"GTiff", nullptr};
    const GDALDatasetUniquePtr image(GDALDataset::Open(file.Path(), GDAL_OF_RASTER, drivers));
    const OGRSpatialReference* system = image ? image->GetSpatialRef() : nullptr;
    const bool isOnEarth =
        system && (system->IsProjected() || system->IsGeographic() || system->IsGeocentric());
    return isOnEarth ? ExportWkt(*system) : std::string();
}

std::vector<VariableRecord> MakeGeoKeyRecords(const OGRSpatialReference& system)
{
    const MemoryTiff file;
    const char* const options[] = {"ENDIANNESS=LITTLE", "GEOTIFF_VERSION=1.0", nullptr};
    GDALDatasetUniquePtr image(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
        file.Path(), 1, 1, 1, GDT_Byte, const_cast<char**>(options)));
    if (!image || image->SetSpatialRef(&system) != CE_None)
        throw Error("坐标系无法写入 LAS 文件");
    image.reset();

    const std::uint8_t* tiff = VSIGetMemFileBuffer(file.Path(), nullptr, FALSE);
    const std::uint8_t* directory = tiff + Load<uint32_t>(tiff + 4);
    std::vector<VariableRecord> records;
    for (std::size_t i = 0; i < Load<uint16_t>(directory); ++i) {
        const std::uint8_t* entry = directory + 2 + i * EntrySize;
        const auto tag = Load<uint16_t>(entry);
        if (tag < KeyDirectory || tag > TextParameters)
            continue;
        const std::size_t size = SizeOf(Load<uint16_t>(entry + 2)) * Load<uint32_t>(entry + 4);
        const std::uint8_t* data = size <= 4 ? entry + 8 : tiff + Load<uint32_t>(entry + 8);
        records.push_back({ProjectionUserId, tag, "GeoTIFF keys", Bytes(data, data + size)});
    }
    return records;
}

std::string ExportWkt(const OGRSpatialReference& system)
{
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    for (const char* format : {"FORMAT=WKT1", "FORMAT=WKT2"}) {
        const char* const options[] = {format, nullptr};
        char* text = nullptr;
        const OGRErr status = system.exportToWkt(&text, options);
        const std::unique_ptr<char, decltype(&VSIFree)> owner(text, VSIFree);
        if (status == OGRERR_NONE)
            return text;
    }
    return {};
}

} // namespace Las
