#pragma once

#include <QDialog>
#include <QMap>

class QAction;
class QToolBar;

namespace RoVuzizUi {
class CoordinatePage;
}

namespace Terrolan {

/// The workbench's coordinate tools: the page that Pelorin has too, under a tool bar, and two
/// further tabs that the tool bar switches on.
class T47ParameterDialog : public QDialog {
public:
    explicit T47ParameterDialog(QWidget* parent = nullptr);

    /// Hidden tabs count, and are shown; an index beyond the ends means the nearest.
    void showPage(int index);

    /// Also by Esc and the closing box; asks before unsaved work is lost.
    void reject() override;

private:
    QToolBar* makeToolBar();
    void addOptionalTab(QAction* toggle, QWidget* tab);
    void addTableButtons();
    void showHelp();

    RoVuzizUi::CoordinatePage* m_page;
    QMap<int, QAction*> m_tabToggles;
};

} // namespace Terrolan
