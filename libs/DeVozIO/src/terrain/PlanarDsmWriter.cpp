#include "terrain/PlanarDsmWriter.h"

#include "raster/ElevationCoding.h"
#include "text/Utf8.h"

namespace DeVozIO {

using Stage = TerrainConversionRun::Stage;

namespace {

std::vector<int> OverviewFactors(int width, int height)
{
    std::vector<int> factors;
    for (int factor = 2; factor <= 128 && std::min(width, height) / factor >= 128; factor *= 2)
        factors.push_back(factor);
    return factors;
}

} // namespace

PlanarDsmWriter::PlanarDsmWriter(TerrainConversionRun& run, const PlanarDsmTexts& texts)
    : m_run(run), m_texts(texts), m_file(ToQString(run.request.targetPath))
{
    run.BeginStage(Stage::SpatialReference);
    run.CompleteStage(texts.note);
    run.Report(12, Stage::SpatialReference, texts.note);
    run.BeginStage(Stage::FinestLevelTiles, texts.writing);
    m_source = JqGdal::OpenRaster(run.request.sourceTifPath);
    Require(m_source && m_source->GetRasterCount() == 1, texts.badSource);
    m_source->GetSpatialRef(); // complaints about the source's keys are not about our writing
    m_listener.emplace();
}

void PlanarDsmWriter::TagHoles(float value)
{
    m_run.Report(15, Stage::FinestLevelTiles, UntaggedHolesNote);
    m_taggedSource.reset(GetGDALDriverManager()->GetDriverByName("VRT")->CreateCopy(
        "", m_source.get(), false, nullptr, nullptr, nullptr));
    Require(m_taggedSource, JqGdal::WithGdalReason(m_texts.writeFailed, ": "));
    m_taggedSource->GetRasterBand(1)->SetNoDataValue(value);
}

std::string PlanarDsmWriter::TemporaryPath() const
{
    return ToUtf8StdString(m_file.Path());
}

CPLStringList PlanarDsmWriter::CreationOptions(const char* predictor)
{
    CPLStringList options;
    for (const char* option : {"TILED=YES", "BLOCKXSIZE=256", "BLOCKYSIZE=256", "COMPRESS=DEFLATE",
                               "ZLEVEL=6", "NUM_THREADS=ALL_CPUS"})
        options.AddString(option);
    options.SetNameValue("PREDICTOR", predictor);
    return options;
}

GDALDataset* PlanarDsmWriter::Adopt(GDALDataset* target)
{
    m_target.reset(target);
    return target;
}

void PlanarDsmWriter::Check(bool done, const char* failure) const
{
    m_run.ThrowIfCanceled(m_texts.canceled);
    Require(done && !m_listener->Failure(), failure);
}

JqGdal::GdalProgressBridge PlanarDsmWriter::Progress(Stage stage, int firstPercent,
                                                     int percentSpan) const
{
    return {[=, this](double fraction) {
                m_run.Report(firstPercent + int(std::lround(fraction * percentSpan)), stage);
            },
            m_run.canceled};
}

void PlanarDsmWriter::FinishMainLayer(const char* message)
{
    m_target->FlushCache();
    Check(true, m_texts.writeFailed);
    m_run.CompleteStage(message);
    m_run.Report(75, Stage::FinestLevelTiles, message);
}

int PlanarDsmWriter::BuildOverviews(const char* message, const char* predictor)
{
    m_run.BeginStage(Stage::ParentLevels, message);
    auto factors = OverviewFactors(m_target->GetRasterXSize(), m_target->GetRasterYSize());
    if (!factors.empty()) {
        const CPLConfigOptionSetter settings[] = {{"COMPRESS_OVERVIEW", "DEFLATE", false},
                                                  {"PREDICTOR_OVERVIEW", predictor, false},
                                                  {"BIGTIFF_OVERVIEW", "IF_SAFER", false},
                                                  {"GDAL_TIFF_OVR_BLOCKSIZE", "256", false}};
        auto progress = Progress(Stage::ParentLevels, 76, 18);
        Check(m_target->BuildOverviews("AVERAGE", int(factors.size()), factors.data(), 0, nullptr,
                                       JqGdal::GdalProgressAdapter, &progress) == CE_None,
              m_texts.overviewsFailed);
    }
    Check(JqGdal::CloseWritten(std::move(m_target)), m_texts.overviewsFailed);
    m_run.CompleteStage(factors.empty() ? m_texts.noOverviews : m_texts.overviewsBuilt);
    return int(factors.size());
}

void PlanarDsmWriter::Commit(const std::function<bool(GDALDataset&)>& isCorrect)
{
    m_run.BeginStage(Stage::PackageWriting, m_texts.notVerified, false);
    {
        const JqGdal::Dataset written = JqGdal::OpenRaster(TemporaryPath());
        Require(written && isCorrect(*written), m_texts.mismatch);
    }
    m_run.result.stageResults.back().ready = true;
    m_file.Commit(m_texts.notReplaced);
    m_run.CompleteStage(m_texts.verified);
    m_run.Report(96, Stage::PackageWriting, m_texts.verified);
}

void PlanarDsmWriter::Finish(const std::string& summary, int overviewCount)
{
    m_run.result.maxLod = overviewCount;
    m_run.result.compression = JqDomain::TerrainCompression::Zlib;
    m_run.result.message = JoinText(summary, overviewCount, m_run.Succeed());
    const bool written = m_run.WriteReport();
    m_run.CompleteStage(written ? m_texts.reported : "转换完成，但报告输出失败", written);
    m_run.Report(100, Stage::Report, m_run.result.message);
}

bool IsPlanarDsm(GDALDataset& dataset, int width, int height, GDALDataType type,
                 const char* profile, const char* storage)
{
    const auto says = [&](const char* key, std::string_view expected) {
        const char* value = dataset.GetMetadataItem(key);
        return value && value == expected;
    };
    return dataset.GetRasterXSize() == width && dataset.GetRasterYSize() == height &&
           dataset.GetRasterCount() == 1 && dataset.GetRasterBand(1)->GetRasterDataType() == type &&
           says("JQT_PROFILE", profile) && says("JQT_BASE_STORAGE", storage);
}

void MarkAsPlanarDsm(GDALDataset& dataset, const char* profile, const char* storage)
{
    dataset.SetMetadataItem("JQT_PROFILE", profile);
    dataset.SetMetadataItem("JQT_VERSION", "1");
    dataset.SetMetadataItem("JQT_BASE_STORAGE", storage);
}

} // namespace DeVozIO
