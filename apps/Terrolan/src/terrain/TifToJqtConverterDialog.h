#pragma once

#include "terrain/TerrainConversionRecords.h"

#include <QDialog>

#include <memory>

namespace Terrolan {

/// Turns an elevation GeoTIFF into a .jdem file for the planar views or the globe. It doesn't
/// close while a conversion runs.
class TifToJqtConverterDialog : public QDialog {
    Q_OBJECT
public:
    explicit TifToJqtConverterDialog(QWidget* parent = nullptr);
    ~TifToJqtConverterDialog() override;

    void reject() override;

private:
    void buildUi();
    void onSourceChosen(const QString& path);
    void inspectSource();
    void updateControls();
    void convertToJqt();
    void startConversion(const JqDomain::TifToJqtConversionRequest& request);
    void handleConversionResult(const JqDomain::TifToJqtConversionResult& result);
    void requestStop();
    void appendLogLines(const QString& text);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Terrolan
