#pragma once

#include "ribbon/RibbonBuilder.h"
#include "shell/CommandTable.h"

#include <optional>

namespace Terrolan {

/// Lays out the ribbon and enters its actions into a command table. Lives only for that.
class RibbonPages {
public:
    RibbonPages(CommandTable& table, QxRibbon::RibbonWindow& window, Messages& messages);

    void build();

private:
    struct Row {
        Command command;
        QString text;
        QString icon;
        QString toolTip = {};
        QxRibbon::RibbonGroup::Size size = QxRibbon::RibbonGroup::Large;
    };

    void addProjectPage();
    void addGlobePage();
    void addConversionPage();
    void addPointCloudPage();
    void addObliquePage();
    void addViewPage();
    void addDrawingPage();
    void addHelpPage();

    /// What is added from now on goes into this group.
    void beginGroup(const QString& page, const QString& group);
    void add(const std::vector<Row>& rows);
    void addMenu(const QString& text, const QString& icon, std::optional<Command> mainButton,
                 const std::vector<Row>& items);
    void addMenuButton(const QString& text, const QString& icon, QMenu* menu,
                       std::optional<Command> mainButton = {});
    void addTiandituMenu();
    void addProviderMenu(const QString& provider, const QString& icon, const QStringList& items);
    void addColorModeBox();
    void addBuildingBoxes();
    void addWidget(QWidget* widget, const QString& toolTip, int minimumWidth);
    void enter(Command command, QAction* action);

    CommandTable& m_table;
    QxRibbon::RibbonWindow& m_window;
    Messages& m_messages;
    RoVuzizUi::RibbonBuilder m_ribbon;
    QString m_page;
    QString m_group;
};

} // namespace Terrolan
