#pragma once

#include "raster/RasterPackageRecords.h"

#include <QWidget>

#include <memory>

namespace Drusket {

/// Packs one GeoTIFF into a .jdom pyramid, on another thread. Destroying the page stops a run and
/// waits for it. It remembers nothing between starts.
class JqfConverterPage : public QWidget {
public:
    explicit JqfConverterPage(QWidget* parent = nullptr);
    ~JqfConverterPage() override;

    /// Without a target, the source's name with ".jdom" is proposed.
    void setPaths(const QString& source, const QString& target = {});

    /// Told when a run starts and ends, but not by the destructor.
    std::function<void(bool busy)> busyChanged;

private:
    void inspectSource();
    void warnOfHoles(const JqDomain::RasterPackageSourceInfo& info);
    void startConversion();
    void requestStop();
    void updateProgress(const JqDomain::RasterPackageConversionProgress& progress);
    void finishConversion(const JqDomain::RasterPackageConversionResult& result);
    void setRunning(bool running);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Drusket
