#include "shell/RibbonPages.h"

#include "shell/Messages.h"

#include <QApplication>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QMenu>
#include <QPainter>
#include <QStyleOption>

#include <algorithm>

namespace Terrolan {

using enum Command;

namespace {

constexpr auto Small = QxRibbon::RibbonGroup::Small;

/// Draws the item's state as a check box, so that an unchecked item shows that it can be checked.
void RefreshCheckIcon(QAction& action, const QMenu& menu)
{
    const QStyle* style = QApplication::style();
    const QSize size = QSize(style->pixelMetric(QStyle::PM_IndicatorWidth),
                             style->pixelMetric(QStyle::PM_IndicatorHeight))
                           .expandedTo({16, 16});
    QPixmap pixmap(size);
    pixmap.fill(Qt::transparent);
    QStyleOptionButton option;
    option.rect = pixmap.rect();
    option.palette = menu.palette();
    option.state = action.isChecked() ? QStyle::State_On : QStyle::State_Off;
    option.state.setFlag(QStyle::State_Enabled, action.isEnabled());
    QPainter painter(&pixmap);
    style->drawPrimitive(QStyle::PE_IndicatorCheckBox, &option, &painter);
    painter.end();
    action.setIcon(pixmap);
}

QAction* AddCheckItem(QMenu& menu, const QString& text)
{
    QAction* item = menu.addAction(text);
    item->setCheckable(true);
    const auto refresh = [item, &menu] { RefreshCheckIcon(*item, menu); };
    refresh();
    for (const auto signal : {&QAction::toggled, &QAction::enabledChanged})
        QObject::connect(item, signal, item, refresh);
    QObject::connect(&menu, &QMenu::aboutToShow, item, refresh); // the theme may have changed
    return item;
}

/// Keeps a menu's button enabled exactly while one of its items is.
void EnableWithItems(QAction* button, QMenu* menu)
{
    const auto follow = [button, menu] {
        button->setEnabled(std::ranges::any_of(menu->actions(), &QAction::isEnabled));
    };
    for (QAction* item : menu->actions())
        QObject::connect(item, &QAction::enabledChanged, button, follow);
    follow();
}

} // namespace

RibbonPages::RibbonPages(CommandTable& table, QxRibbon::RibbonWindow& window, Messages& messages)
    : m_table(table), m_window(window), m_messages(messages),
      m_ribbon(&window, ":/Terrolan/Resources/resources/ribbon/%1.svg")
{
}

void RibbonPages::build()
{
    addProjectPage();
    addGlobePage();
    addConversionPage();
    addPointCloudPage();
    addObliquePage();
    addViewPage();
    addDrawingPage();
    addHelpPage();
}

void RibbonPages::addProjectPage()
{
    beginGroup("工程", "系统");
    add({
        {CoordinateTransform, "坐标设置转换", "coordinate_transform", "打开 T47 参数计算对话框"},
        {FullScreen, "全屏", "fullscreen", "切换全屏"},
        {Quit, "退出", "quit", "退出程序"},
    });
}

void RibbonPages::addGlobePage()
{
    beginGroup("地球", "地球数据");
    add({{LoadTerrain, "地形", "terrain_jqt", "选择 jdem 文件并加载本地地形"}});
    addMenu("KML", "fmt_kml", LoadKml,
            {
                {LoadKmlToGlobe, "加载到地球…", "view_globe"},
                {LoadKmlToPlanar, "加载到二维平面…", "view_planar"},
                {LoadKmlToProjected, "加载到投影三维…", "view_projected"},
            });
    addTiandituMenu();
    addProviderMenu("高德", "online_gaode", {"道路图", "影像图", "实时路况"});
    addProviderMenu("Google", "online_google", {"道路图", "影像图", "地形图"});
    addProviderMenu("百度", "online_baidu", {"道路图", "影像图", "交通图"});
    addProviderMenu("ArcGIS", "online_arcgis",
                    {"World Imagery", "Transportation", "Reference Overlay"});
    add({{MoreOnlineSources, "更多...", "online_more", "更多在线图源"}});
}

void RibbonPages::addConversionPage()
{
    beginGroup("转换", "坐标转换");
    add({{CoordinateTransform, "坐标转换", "coordinate_transform", "打开 T47 参数计算对话框"}});
    beginGroup("转换", "数据转换");
    add({
        {ConvertTerrain, "DEM分层转换", "terrain_convert", "打开本地高程 tif 转 jdem 转换窗口"},
        {ConvertDom, "DOM转换", "dom_convert", "打开独立 DOM 转换工具"},
    });
}

void RibbonPages::addPointCloudPage()
{
    beginGroup("点云", "点云数据");
    addMenu("加载点云", "point_cloud_load", LoadPointCloud,
            {
                {LoadPointCloudToPlanar, "加载到平面视图…", "view_planar"},
                {LoadPointCloudToProjected, "加载到投影三维…", "view_projected"},
            });
    add({{ConvertPointCloud, "点云分层转换", "point_cloud_jqc",
          "把一个或多个 LAS/LAZ 转换为单个 JLAS 点云集合包"}});

    beginGroup("点云", "点云工具");
    addMenu("点云合并", "point_cloud_merge", ChooseMergeDirectory,
            {
                {ChooseMergeDirectory, "选择目录并识别", "folder_load"},
                {ExecuteMerge, "执行合并", "point_cloud_merge"},
                {ClearMergeData, "清除合并数据", "drawing_clear"},
            });
    add({
        {PointCloudProfile, "剖面查询", "point_cloud_profile",
         "在当前二维或投影三维点云视图中绘制剖面线，并在底部显示二维剖面", Small},
        {FlightStripAdjustment, "航带平差", "flight_strip_adjustment",
         "打开单架次重叠分层诊断工作台", Small},
    });

    beginGroup("点云", "点云显示");
    add({
        {IncreasePointSize, "增大", "point_size_up", "增大点云点大小", Small},
        {DecreasePointSize, "缩小", "point_size_down", "减小点云点大小", Small},
    });
    addColorModeBox();
}

void RibbonPages::addObliquePage()
{
    beginGroup("倾斜摄影", "地球场景");
    addMenu("OSGB", "osgb_globe", std::nullopt,
            {
                {GlobeOsgbFolder, "目录加载...", "folder_load"},
                {GlobeOsgbMetadata, "XML 文件加载...", "xml_load"},
                {GlobeOsgbIndex, "索引加载...", "index_load"},
            });
    beginGroup("倾斜摄影", "平面视图");
    add({
        {PlanarDom, "DOM", "dom_planar", "选择 JDOM 或 GeoTIFF 正射影像加载到平面视图"},
        {PlanarDsm, "DSM", "dsm_planar", "选择平面 DSM 无损 JDEM 或 GeoTIFF 加载到平面视图"},
        {PlanarOsgb, "OSGB", "osgb_planar", "选择 OSGB 总目录并加载到平面视图"},
    });
    beginGroup("倾斜摄影", "投影三维");
    add({
        {ProjectedDom, "DOM", "dom_projected",
         "选择 JDOM 或 GeoTIFF 影像金字塔并贴合到投影三维 DSM 曲面"},
        {ProjectedDsm, "DSM", "dsm_projected",
         "选择平面 DSM 无损 JDEM 或 GeoTIFF 加载到投影三维视图"},
        {ProjectedOsgb, "OSGB", "osgb_projected", "加载倾斜摄影到投影三维视图"},
    });
    beginGroup("倾斜摄影", "成果转换");
    add({{ExportOsgb, "OSGB转换", "osgb_export", "打开独立 OSGB 成果导出工具"}});
}

void RibbonPages::addViewPage()
{
    beginGroup("视图", "视图管理");
    add({
        {LayerTree, "图层树", "layer_tree", "显示或隐藏图层管理"},
        {Log, "日志", "log", "显示或隐藏日志输出"},
        {DualView, "二三维同屏", "dual_view", "切换二维平面与投影三维同步显示"},
    });
    m_table.action(DualView).setCheckable(true);
}

void RibbonPages::addDrawingPage()
{
    beginGroup("绘图", "绘制");
    add({
        {DrawLine, "画线", "plot_line", "在任意视图绘制矢量线"},
        {DrawPolygon, "画多边形", "plot_polygon", "在任意视图绘制矢量多边形"},
        {FinishLine, "完成", "drawing_finish", "完成当前未闭合线"},
        {ClosePolygon, "闭合", "drawing_close", "闭合当前多边形"},
        {ClearDrawing, "清空", "drawing_clear", "清空全部矢量要素"},
        {PointSnap, "点云捕捉", "plot_point", "绘制和剖面选点时捕捉鼠标 8 像素内的原始点云点"},
    });
    m_table.action(PointSnap).setCheckable(true);
    m_table.action(PointSnap).setChecked(true);

    beginGroup("绘图", "数据处理");
    add({
        {BuildingSelect, "框选提取", "building_select",
         "在二维平面视图中框选 DSM 范围并提取建筑物和围墙"},
        {BuildingExtract, "整图提取", "building_extract",
         "提取当前选中 DSM 全部范围内的建筑物和围墙", Small},
        {BuildingCancel, "取消提取", "building_cancel",
         "取消当前框选或停止正在运行的建筑物与围墙提取", Small},
        {BuildingExportDxf, "导出DXF", "dxf_export", "将当前视图中的建筑物和围墙提取结果导出为 DXF",
         Small},
    });
    QAction& cancel = m_table.action(BuildingCancel);
    cancel.setShortcut(Qt::Key_Escape);
    cancel.setShortcutContext(Qt::ApplicationShortcut);
    m_window.addAction(&cancel); // so that the key works while another page is in front
    addBuildingBoxes();
}

void RibbonPages::addHelpPage()
{
    beginGroup("帮助", "帮助");
    add({
        {About, "关于", "about", "查看 Terrolan 产品和版本信息"},
        {Update, "版本更新", "update", "检查并安装最新版本"},
    });
}

void RibbonPages::beginGroup(const QString& page, const QString& group)
{
    m_page = page;
    m_group = group;
}

void RibbonPages::add(const std::vector<Row>& rows)
{
    for (const Row& row : rows) {
        const RoVuzizUi::RibbonCommand command{
            .text = row.text, .icon = row.icon, .toolTip = row.toolTip, .size = row.size};
        enter(row.command, m_ribbon.add(m_page, m_group, {command}).first());
    }
}

void RibbonPages::addMenu(const QString& text, const QString& icon,
                          std::optional<Command> mainButton, const std::vector<Row>& items)
{
    auto* menu = new QMenu(&m_window);
    for (const Row& item : items)
        enter(item.command, menu->addAction(m_ribbon.icon(item.icon), item.text));
    addMenuButton(text, icon, menu, mainButton);
}

void RibbonPages::addMenuButton(const QString& text, const QString& icon, QMenu* menu,
                                std::optional<Command> mainButton)
{
    RoVuzizUi::RibbonCommand command{.text = text, .icon = icon, .toolTip = text, .menu = menu};
    if (mainButton)
        command.run = [table = &m_table, key = *mainButton] {
            // The button stays enabled for the sake of its menu while this item is disabled.
            if (table->action(key).isEnabled())
                table->run(key);
        };
    QAction* button = m_ribbon.add(m_page, m_group, {command}).first();
    if (mainButton && !m_table.m_actions.contains(*mainButton))
        m_table.m_actions.emplace(*mainButton, button);
    EnableWithItems(button, menu);
}

void RibbonPages::addTiandituMenu()
{
    const std::pair<QString, QString> items[] = {
        {"矢量底图", "tianditu_vec"}, {"矢量注记", {}},
        {"影像底图", "tianditu_img"}, {"影像注记", "tianditu_cia"},
        {"地形高程", "tianditu_ter"}, {"全球境界", {}},
    };
    auto* menu = new QMenu(&m_window);
    for (const auto& [text, key] : items) {
        QAction* item = AddCheckItem(*menu, text);
        item->setEnabled(false);
        if (!key.isEmpty())
            m_table.m_onlineLayerActions[key] = item;
    }
    addMenuButton("天地图", "online_tianditu", menu);
}

void RibbonPages::addProviderMenu(const QString& provider, const QString& icon,
                                  const QStringList& items)
{
    auto* menu = new QMenu(&m_window);
    for (const QString& text : items) {
        QObject::connect(AddCheckItem(*menu, text), &QAction::triggered, &m_table,
                         [messages = &m_messages, provider, text] {
                             messages->appendLog(
                                 QString("执行菜单项：%1 / %2").arg(provider, text));
                             messages->showStatus(QString("已选择：%1 / %2").arg(provider, text));
                         });
    }
    addMenuButton(provider, icon, menu);
}

void RibbonPages::addColorModeBox()
{
    auto* box = new QComboBox;
    for (const char* mode : {"真彩色", "按分类", "按强度", "按高程", "按文件", "按回波次数"})
        box->addItem(mode, box->count());
    addWidget(box, "点云着色方式", 120);
    m_table.m_colorMode = box;
}

void RibbonPages::addBuildingBoxes()
{
    struct Range {
        double minimum, maximum;
        int decimals;
        double step, value;
    };
    const auto addBox = [this](const char* prefix, const char* suffix, Range range,
                               const char* toolTip) {
        auto* box = new QDoubleSpinBox;
        box->setPrefix(prefix);
        box->setSuffix(suffix);
        box->setDecimals(range.decimals);
        box->setRange(range.minimum, range.maximum);
        box->setSingleStep(range.step);
        box->setValue(range.value);
        addWidget(box, toolTip, 130);
        return box;
    };
    m_table.m_buildingBoxes = {
        addBox("高度 ", " m", {0.5, 100, 1, 0.5, 2}, "建筑物相对地面的最低高度阈值"),
        addBox("面积 ", " ㎡", {1, 1000000, 1, 5, 10}, "保留建筑物的最小平面面积"),
        addBox("简化 ", " m", {0.05, 100, 2, 0.05, 0.3}, "建筑物轮廓 Douglas-Peucker 简化容差"),
    };
}

void RibbonPages::addWidget(QWidget* widget, const QString& toolTip, int minimumWidth)
{
    widget->setToolTip(toolTip);
    widget->setMinimumWidth(minimumWidth);
    widget->setEnabled(false);
    m_ribbon.group(m_page, m_group)->addWidget(widget);
}

void RibbonPages::enter(Command command, QAction* action)
{
    action->setEnabled(false);
    m_table.m_actions.emplace(command, action);
    QObject::connect(action, &QAction::triggered, &m_table,
                     [table = &m_table, command] { table->run(command); });
}

} // namespace Terrolan
