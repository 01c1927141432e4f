#pragma once

#include "GdalDataset.h"
#include "GdalFailureListener.h"
#include "raster/PendingRaster.h"
#include "terrain/TerrainConversionRun.h"

namespace DeVozIO {

/// What a planar profile says at the steps that both have.
struct PlanarDsmTexts {
    const char* note;
    const char* writing;
    const char* badSource;
    const char* writeFailed;
    const char* canceled;
    const char* overviewsFailed;
    const char* overviewsBuilt;
    const char* noOverviews;
    const char* verified;
    const char* notVerified;
    const char* mismatch;
    const char* notReplaced;
    const char* reported;
};

/// The steps that the two planar profiles share, in the order of their declaration. Each throws
/// the profile's sentence; the target stays as it is until `Commit`.
class PlanarDsmWriter {
public:
    /// Opens the source, which must have one band.
    PlanarDsmWriter(TerrainConversionRun& run, const PlanarDsmTexts& texts);

    GDALDataset& Source() const { return m_taggedSource ? *m_taggedSource : *m_source; }
    /// From now on the source has the no-data value that it lacks, else the averages beside a hole
    /// would take it in. What was had of the source before stays open.
    void TagHoles(float value);
    std::string TemporaryPath() const;
    static CPLStringList CreationOptions(const char* predictor);

    /// Takes the new dataset, which may be null, and returns it.
    GDALDataset* Adopt(GDALDataset* target);
    /// Stops after a cancel, when `done` is false, or when GDAL has complained of a failure: on a
    /// full disk its writes still return success.
    void Check(bool done, const char* failure) const;
    void FinishMainLayer(const char* message);
    /// Closes the new file and returns the number of overviews.
    int BuildOverviews(const char* message, const char* predictor);
    /// `isCorrect` is given the file as it reads back.
    void Commit(const std::function<bool(GDALDataset&)>& isCorrect);
    void Finish(const std::string& summary, int overviewCount);

    /// For a GDAL call that takes the run from `firstPercent` on by `percentSpan`.
    JqGdal::GdalProgressBridge Progress(TerrainConversionRun::Stage stage, int firstPercent,
                                        int percentSpan) const;

private:
    TerrainConversionRun& m_run;
    const PlanarDsmTexts& m_texts;
    CPLConfigOptionSetter m_allCores{"GDAL_NUM_THREADS", "ALL_CPUS", false};
    CPLConfigOptionSetter m_maskInside{"GDAL_TIFF_INTERNAL_MASK", "YES", false};
    PendingRaster m_file;
    JqGdal::Dataset m_source;
    JqGdal::Dataset m_taggedSource;
    std::optional<JqGdal::GdalFailureListener> m_listener; // from the first write on
    JqGdal::Dataset m_target;
};

/// Whether the dataset has this size, one band of this type, and names this profile and storage.
bool IsPlanarDsm(GDALDataset& dataset, int width, int height, GDALDataType type,
                 const char* profile, const char* storage);
void MarkAsPlanarDsm(GDALDataset& dataset, const char* profile, const char* storage);

} // namespace DeVozIO
