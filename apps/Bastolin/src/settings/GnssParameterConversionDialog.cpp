#include "settings/GnssParameterConversionDialog.h"

#include "app/LastDirectory.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "tables/CoordinateTexts.h"
#include "tables/TableContent.h"
#include "window/DialogWidgets.h"
#include "window/GnssSettings.h"
#include "window/GnssStateController.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

QString ParameterText(const ParameterConversionResult& check)
{
    const auto digits = [](double value) { return QString::number(value, 'g', 12); };
    const auto& fit = check.settings.forward;
    return QString(
               "中央子午线：%1°　ΔX：%2 m　ΔY：%3 m　旋转：%4 rad　尺度：%5\n高程模型：%6　系数 a～f：%7，%8，%9，%10，%11，%12")
        .arg(FormatNumberText(check.settings.centralMeridian, 8), FormatNumberText(fit.CX, 6),
             FormatNumberText(fit.CY, 6), digits(fit.Ra), digits(fit.Km),
             check.heightFitted ? QString::number(fit.Type) : QString("未应用"), digits(fit.a),
             digits(fit.b), digits(fit.c), digits(fit.d), digits(fit.e), digits(fit.f));
}

GnssDataTable* MakePointTable(const FreeNetworkConversionResult& result)
{
    const auto& system = result.check.settings;
    auto* table =
        MakeDataTable("gnssConvertedPoints", {"点号", NorthHeader(system), EastHeader(system),
                                              "正常高 H (m)", "原大地高 h (m)"});
    const TableFill fill(table, result.rows.size());
    for (int index = 0; const ConvertedPointRow& point : result.rows)
        table->setRow(
            index++,
            {ToQString(point.id), NumberOrDash(point.valid, point.target[0]),
             NumberOrDash(point.valid, point.target[1]),
             point.valid && point.heightFitted ? FormatNumberText(point.target[2]) : "未转换",
             FormatNumberText(point.geodetic[2])});
    return table;
}

GnssDataTable* MakeResidualTable(const std::vector<CommonPointResidual>& residuals)
{
    auto* table =
        MakeDataTable("gnssConversionResiduals", {"共同点", "dX (m)", "dY (m)", "dH (m)"});
    const TableFill fill(table, residuals.size());
    for (int index = 0; const CommonPointResidual& point : residuals)
        table->setRow(index++, {ToQString(point.id), NumberOrBlank(point.hasPlane, point.dx),
                                NumberOrBlank(point.hasPlane, point.dy),
                                NumberOrBlank(point.hasHeight, point.dh)});
    return table;
}

} // namespace

bool IsCurrentConversion(const GnssStateController& state,
                         const FreeNetworkConversionResult& result)
{
    return result.valid && result.revision == state.controller().Revision() &&
           state.currentResult(AdjustmentMode::Free);
}

GnssParameterConversionDialog::GnssParameterConversionDialog(GnssStateController& state,
                                                             FreeNetworkConversionResult result,
                                                             QWidget* parent)
    : QDialog(parent), m_state(state), m_result(std::move(result))
{
    setObjectName("gnssParameterConversion");
    setWindowTitle("参数转换成果");
    resize(850, 620);
    auto* parameters = MakeTextLabel(ParameterText(m_result.check));
    parameters->setTextInteractionFlags(Qt::TextSelectableByMouse);
    auto* buttons = MakeCloseBox(this);
    setLayout(Column({
        MakeTextLabel(ToQString(m_result.message)),
        parameters,
        Grow(MakePointTable(m_result), 2),
        Grow(MakeResidualTable(m_result.check.residuals)),
        buttons,
    }));
    connect(AddActionButton(buttons, "导出成果"), &QPushButton::clicked, this,
            &GnssParameterConversionDialog::exportResult);
}

void GnssParameterConversionDialog::exportResult()
{
    if (!IsCurrentConversion(m_state, m_result))
        return m_state.showError("参数转换成果已过期，请重新计算");
    const QString proposed = JqShared::LastDirectory(ResultsKey) + "/参数转换成果.csv";
    const QString path = ChooseSaveFile(
        this, {.title = "导出参数转换成果", .filter = "成果文件 (*.csv)", .fallback = proposed});
    if (path.isEmpty())
        return;
    const std::string error =
        m_state.controller().ExportParameterConversion(ToUtf8StdString(path), m_result);
    if (!error.empty())
        return m_state.showError(ToQString(error));
    JqShared::RememberLastDirectory(path, ResultsKey);
    m_state.appendLog("参数转换成果已导出：" + path);
}

} // namespace DuVazuVa
