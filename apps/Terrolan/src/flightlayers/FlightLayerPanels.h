#pragma once

#include "flightlayers/OsgFlightLayerView.h"
#include "forms/LogPane.h"
#include "profile/ProfileChartWidget.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QTableWidget>
#include <QTreeWidget>

// The four parts of the layering dialog: widgets and their layout, and no behaviour.
namespace Terrolan {

struct FlightProjectPanel : QWidget {
    FlightProjectPanel();

    static constexpr char Invitation[] =
        "选择目录后递归发现 LAS、JLAS 和 SBET，并自动建立或加载 JLAS";

    QLineEdit* path = new QLineEdit;
    QPushButton* choose = new QPushButton("选择目录...");
    QComboBox* sorties = new QComboBox;
    QLabel* detail = new QLabel(Invitation);
    QDoubleSpinBox* gridSize = new QDoubleSpinBox;
    QPushButton* start = new QPushButton("开始分析");
    QPushButton* cancel = new QPushButton("取消");
    QTreeWidget* tree = new QTreeWidget;
};

struct FlightViewPanel : QWidget {
    FlightViewPanel();

    /// Without a colour: nothing is highlighted.
    void showHighlight(const QString& text, const QColor& color = {}) const;

    QComboBox* displayState = new QComboBox;
    QDoubleSpinBox* profileWidth = new QDoubleSpinBox;
    QPushButton* pick = new QPushButton("绘制剖面线");
    QPushButton* measure = new QPushButton("剖面量距");
    QLabel* hint = new QLabel;
    QLabel* highlight = new QLabel("高亮：全部");
    OsgFlightLayerView* view = new OsgFlightLayerView;
    ProfileChartWidget* chart = new ProfileChartWidget;
};

struct FlightResultPanel : QWidget {
    FlightResultPanel();

    /// Empties the table and the budget.
    void reset(const QString& text) const;

    QPlainTextEdit* conclusion = new QPlainTextEdit;
    QTableWidget* pairs = new QTableWidget(0, 7);
    QLabel* resources = new QLabel;
};

struct FlightMonitorPanel : QGroupBox {
    FlightMonitorPanel();

    static constexpr char Idle[] = "等待输入";

    /// As one line; an empty text is left out.
    void appendLog(const QString& text) const;

    QLabel* status = new QLabel(Idle);
    QProgressBar* progress = new QProgressBar;
    RoVuzizUi::LogPane* log = new RoVuzizUi::LogPane;
};

} // namespace Terrolan
