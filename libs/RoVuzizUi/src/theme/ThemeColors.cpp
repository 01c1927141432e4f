#include "theme/ThemeColors.h"

#include "SuitePalettes.h"

#include <QHash>
#include <QRegularExpression>

namespace RoVuzizUi {
namespace {

QString DarkColorFor(const QString& light)
{
    static const QHash<QString, QString> table = {
        {"#163a63", "#e6e6e6"}, {"#edf3fa", "#282828"}, {"#d5e5fc", "#304b68"},
        {"#1e293b", "#e6e6e6"}, {"#e6effa", "#242424"}, {"#c6dcfa", "#40556c"},
        {"#52647a", "#b8b8b8"}, {"#d7e2ef", "#3a3a3a"}, {"#93b7ef", "#526c87"},
        {"#718096", "#858585"}, {"#e4ecf5", "#363636"}, {"#2563eb", "#245b91"},
        {"#555555", "#b8b8b8"}, {"#c3d3e6", "#4b4b4b"}, {"#1d4ed8", "#326eaa"},
        {"#f3f7fc", "#181818"}, {"#e8f0fe", "#303f50"}, {"#28527e", "#303030"},
        {"#f7faff", "#262626"}, {"#e1edfc", "#e6e6e6"}, {"#a5dce8", "#245b91"},
        {"#c42b1c", "#ff8a80"}, {"#237804", "#73d13d"}, {"#ad6800", "#e8b339"},
        {"#cf1322", "#ff7875"}, {"#666666", "#a8a8a8"}, {"#a93631", "#ff8a80"},
        {"#f8f8ff", "#303f50"}, {"#f5f5f5", "#262626"}, {"#87ceeb", "#245b91"},
        {"#242424", "#4b4b4b"},
    };
    return table.value(light.toLower(), light);
}

} // namespace

QPalette LightRibbonGroupPalette()
{
    QPalette palette = SuiteLook::LightPalette();
    palette.setColor(QPalette::AlternateBase, QColor("#e6effa"));
    palette.setColor(QPalette::Mid, QColor("#d7e2ef"));
    palette.setColor(QPalette::WindowText, QColor("#163a63"));
    return palette;
}

QPalette DarkRibbonGroupPalette()
{
    QPalette palette = SuiteLook::DarkPalette();
    palette.setColor(QPalette::Window, QColor("#282828"));
    palette.setColor(QPalette::AlternateBase, QColor("#242424"));
    return palette;
}

QString RibbonStyleSheet()
{
    return R"(
QxRibbon--RibbonBar {background:#163a63;}
QxRibbon--RibbonPage,QxRibbon--RibbonStackedWidget,QxRibbon--RibbonGroup {background:#f3f7fc;}
QxRibbon--RibbonBar QTabBar::tab {background:#163a63;color:#ffffff;padding:5px 14px;border:none;}
QxRibbon--RibbonBar QTabBar::tab:hover:!selected {background:#28527e;}
QxRibbon--RibbonBar QTabBar::tab:selected {background:#f3f7fc;color:#163a63;}
QxRibbon--RibbonGroup > QToolButton {border:1px solid transparent;border-radius:3px;padding:2px;}
QxRibbon--RibbonGroup > QToolButton[popupMode="1"] {padding-right:14px;}
QxRibbon--RibbonGroup > QToolButton::menu-button {border:none;width:14px;}
QxRibbon--RibbonGroup > QToolButton:hover,QxRibbon--RibbonGroup > QToolButton:focus
    {background:#d5e5fc;border-color:#93b7ef;}
QxRibbon--RibbonGroup > QToolButton:pressed,QxRibbon--RibbonGroup > QToolButton:checked
    {background:#c6dcfa;border-color:#93b7ef;}
QPushButton#ribbonApplicationButton {background:#2563eb;color:#ffffff;border:none;padding:5px 16px;}
QPushButton#ribbonApplicationButton:hover {background:#1d4ed8;}
QPushButton#ribbonApplicationButton::menu-indicator {image:none;width:0;}
)";
}

QString DarkStyleSheet(QString lightSheet)
{
    // The same light colour turns differently as a background and as a text colour.
    constexpr auto anyCase = QRegularExpression::CaseInsensitiveOption;
    static const QRegularExpression white(R"((background(?:-color)?\s*:\s*)(?:white|#ffffff)\b)",
                                          anyCase);
    static const QRegularExpression navy(R"((background(?:-color)?\s*:\s*)#163a63\b)", anyCase);
    static const QRegularExpression accent(R"(((?:^|[;{])\s*color\s*:\s*)#2563eb\b)", anyCase);
    static const QRegularExpression anyColor(R"(#[0-9a-fA-F]{6}\b)");

    QString sheet = std::move(lightSheet);
    sheet.replace(white, "\\1#202020").replace(navy, "\\1#181818").replace(accent, "\\1#409eff");
    QString dark = sheet;
    for (const auto& match : anyColor.globalMatch(sheet))
        dark.replace(match.capturedStart(), match.capturedLength(), DarkColorFor(match.captured()));
    return dark;
}

QString DarkWindowStyleSheet()
{
    return R"(
QWidget#gnssWorkspace {background:#181818;}
QAbstractItemView {background:#202020;color:#e6e6e6;}
QTableView {gridline-color:#3a3a3a;}
QScrollBar {background:#202020;}
QScrollBar::handle {background:#555555;min-width:18px;min-height:18px;}
QLineEdit:focus,QComboBox:focus,QAbstractSpinBox:focus {border-color:#409eff;}
QxRibbon--RibbonPage,QxRibbon--RibbonStackedWidget,QxRibbon--RibbonGroup
    {background:#282828;color:#e6e6e6;}
QxRibbon--RibbonBar QTabBar::tab:hover:!selected {background:#303030;color:#e6e6e6;}
QxRibbon--RibbonBar QTabBar::tab:selected,QxRibbon--RibbonBar QTabBar::tab:selected:!active
    {background:#282828;color:white;border-bottom:none;}
)";
}

} // namespace RoVuzizUi
