#pragma once

#include "RibbonWindow.h"

#include <memory>

namespace RoVuzizUi {
class PointTable;
class RibbonBuilder;
} // namespace RoVuzizUi

namespace Pelorin {

/// The coordinate tool: the shared coordinate page with the deformation tab, under a ribbon.
class MainWindow : public QxRibbon::RibbonWindow {
public:
    explicit MainWindow(QWidget* parent = nullptr);
    ~MainWindow() override;

    /// "--theme=dark" or "--theme=light" holds for this run; the stored choice stays.
    void applyThemeOption(const QStringList& arguments);

protected:
    /// Asks before unsaved work is lost.
    void closeEvent(QCloseEvent* event) override;

private:
    void addParameterPage(RoVuzizUi::RibbonBuilder& ribbon);
    void addDeformationPage(RoVuzizUi::RibbonBuilder& ribbon);
    void addConversionPage(RoVuzizUi::RibbonBuilder& ribbon);
    void addGeneralPages(RoVuzizUi::RibbonBuilder& ribbon);
    void coupleRibbonAndTabs();

    /// The table that the row commands work on; null on the single point's tab.
    RoVuzizUi::PointTable* currentEditableTable() const;
    void addTableRow();
    void deleteSelectedRows();
    void clearTable();
    void showTableContextMenu(RoVuzizUi::PointTable* table);

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Pelorin
