#pragma once

#include "coordinates/ControlPointPage.h"
#include "coordinates/ConversionPage.h"
#include "coordinates/SinglePointPage.h"

#include <memory>

class QTabWidget;

namespace RoVuzizUi {

/// A window's actions that are enabled only when they can work. Each may be null.
struct CoordinateActions {
    QAction* calculate = nullptr;
    QAction* apply = nullptr;
    QAction* saveAs = nullptr;
    QAction* forward = nullptr;
    QAction* inverse = nullptr;
    QAction* savePoints = nullptr;
};

/// Another way to the parameters than the fit to all control points.
class CalculationMode {
public:
    virtual ~CalculationMode() = default;
    /// In place of the fit.
    virtual void calculate() = 0;
    /// In place of the table's forward conversion.
    virtual void convertTable() = 0;
};

/// The body of a window that computes T47 parameters and converts points: the parameter panel on
/// the left, three tabs and the log on the right. It opens with the program's default parameter
/// file. The window brings a ribbon or tool bar, connects it to the commands below, and may insert
/// tabs of its own anywhere.
class CoordinatePage : public QWidget {
    Q_OBJECT
public:
    struct TabTitles {
        QString controlPoints;
        QString conversion;
        QString singlePoint;
    };

    explicit CoordinatePage(const TabTitles& titles, QWidget* parent = nullptr);
    ~CoordinatePage() override;

    const CoordinateContext& context() const;
    QTabWidget& tabs() const;
    ControlPointPage& controlPointPage() const;
    ConversionPage& conversionPage() const;
    SinglePointPage& singlePointPage() const;

    void addBelowLog(QLayout* layout);
    void setActions(const CoordinateActions& actions);
    /// Null goes back to the fit. The mode is not owned.
    void setCalculationMode(CalculationMode* mode);

    void importControlPointPairs();
    void calculateT47Parameters();
    void importT47Parameters();
    void applyParametersToProject();
    void saveParametersAs();
    void importCalculationPoints();
    /// The single point while its tab is shown, else the table.
    void convertForward() { convert(false); }
    void convertInverse() { convert(true); }
    void saveCalculationPoints();

    /// What would be lost with the window: a fit that is in no file, and tables with typed cells.
    /// Once a fit is stored, so is what its control points were typed for.
    QStringList unsavedWork() const;

    /// Follows the panel, the tabs and the user's edits by itself. Call it after writing cells.
    void updateActionStates();

private:
    bool mayStoreFit();
    bool mayConvertByFit();
    bool acceptsOutdatedFit(const QString& question);
    void noteStoredFit();
    void refreshCoordinateTableHeaders();
    void convert(bool inverse);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace RoVuzizUi
