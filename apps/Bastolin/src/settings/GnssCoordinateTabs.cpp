#include "settings/GnssCoordinateTabs.h"

#include "AngleUnits.h"
#include "Errors.h"
#include "coordinates/HeightCoefficientCount.h"
#include "forms/CentralMeridianEdit.h"
#include "forms/Layouts.h"
#include "tables/GnssTexts.h"
#include "tables/HeightModels.h"
#include "tables/NumberEdit.h"
#include "text/AngleText.h"
#include "window/DialogWidgets.h"
#include "window/NamedWidgets.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QRegularExpression>

namespace DuVazuVa {

using namespace JqDomain;
using namespace RoVuzizUi;

namespace {

/// West of Greenwich a minus stands before it.
constexpr char MeridianMask[] = "000°00′00.00000″;0";

struct SevenParameterField {
    const char* label;
    double T47SevenParameters::*value;
    int decimals;
    double shownFactor = 1;
};

constexpr std::array<SevenParameterField, 7> SevenParameterFields{{
    {"X 平移 (m)", &T47SevenParameters::CX, 3},
    {"Y 平移 (m)", &T47SevenParameters::CY, 3},
    {"Z 平移 (m)", &T47SevenParameters::CZ, 3},
    {"X 旋转 (rad)", &T47SevenParameters::RX, 12},
    {"Y 旋转 (rad)", &T47SevenParameters::RY, 12},
    {"Z 旋转 (rad)", &T47SevenParameters::RZ, 12},
    {"尺度差 (ppm)", &T47SevenParameters::Km, 3, 1e6},
}};

QLineEdit* MakeEdit(const QString& objectName)
{
    auto* edit = Named(objectName, new QLineEdit);
    edit->setInputMethodHints(Qt::ImhPreferNumbers);
    return edit;
}

/// Changes `value` only to a finite number.
bool ReadNumber(const QLineEdit* edit, double& value)
{
    bool ok = false;
    const double number = ReadNumericEdit(edit, &ok);
    if (ok)
        value = number;
    return ok;
}

} // namespace

void GnssCoordinateTab::fill(const Project& project)
{
    fillFields(project);
    m_edited = false;
}

void GnssCoordinateTab::setContent(QLayout* layout)
{
    setLayout(layout);
    const auto noteChange = [this] {
        m_edited = true;
        emit changed();
    };
    for (const auto* edit : findChildren<QLineEdit*>())
        connect(edit, &QLineEdit::textChanged, this, noteChange);
    for (const auto* box : findChildren<QComboBox*>())
        connect(box, &QComboBox::currentIndexChanged, this, noteChange);
    for (const auto* box : findChildren<QCheckBox*>())
        connect(box, &QCheckBox::toggled, this, noteChange);
}

class GnssEllipsoidTab::Group : public QGroupBox {
public:
    Group(const QString& title, const QString& prefix)
        : QGroupBox(title), m_choice(Named(prefix + "Ellipsoid", new QComboBox)),
          m_axis(MakeEdit(prefix + "SemiMajorAxis")),
          m_flattening(MakeEdit(prefix + "InverseFlattening"))
    {
        for (const auto& preset : EllipsoidPresets())
            m_choice->addItem(ToQString(preset.name));
        m_choice->addItem("自定义");
        setLayout(Form({{"椭球", m_choice}, {"a (m)", m_axis}, {"1/f", m_flattening}}));
        connect(m_choice, &QComboBox::currentIndexChanged, this, &Group::followChoice);
        followChoice();
    }

    void fill(const EllipsoidParameters& ellipsoid)
    {
        const auto& presets = EllipsoidPresets();
        m_choice->setCurrentIndex(int(std::ranges::find(presets, ellipsoid) - presets.begin()));
        showNumbers(ellipsoid);
    }

    /// Takes what is valid, and says whether all was.
    bool read(EllipsoidParameters& ellipsoid) const
    {
        ellipsoid.name = ToUtf8StdString(m_choice->currentText());
        const bool hasAxis = ReadNumber(m_axis, ellipsoid.semiMajorAxis);
        return ReadNumber(m_flattening, ellipsoid.inverseFlattening) && hasAxis;
    }

private:
    void followChoice()
    {
        const bool isPreset = m_choice->currentIndex() < std::ssize(EllipsoidPresets());
        for (QLineEdit* edit : {m_axis, m_flattening}) {
            edit->setReadOnly(isPreset);
            edit->setStyleSheet(isPreset ? "QLineEdit{background:#edf3fa;color:#52647a}" : "");
        }
        if (isPreset)
            showNumbers(EllipsoidPresets()[m_choice->currentIndex()]);
    }

    void showNumbers(const EllipsoidParameters& ellipsoid)
    {
        SetNumberText(m_axis, ellipsoid.semiMajorAxis, 6);
        SetNumberText(m_flattening, ellipsoid.inverseFlattening, 12);
    }

    QComboBox* m_choice;
    QLineEdit* m_axis;
    QLineEdit* m_flattening;
};

GnssEllipsoidTab::GnssEllipsoidTab()
    : m_source(new Group("源椭球", "source")), m_target(new Group("目标椭球", "target"))
{
    setContent(Column({
        m_source,
        m_target,
        MakeNoteLabel(
            "源椭球用于大地坐标与地心坐标换算；目标椭球用于目标投影。更换椭球不等于完成坐标基准转换。"),
        Stretch(),
    }));
}

void GnssEllipsoidTab::fillFields(const Project& project)
{
    m_source->fill(project.sourceEllipsoid);
    m_target->fill(project.projection.ellipsoid);
}

void GnssEllipsoidTab::read(Project& project) const
{
    Require(m_source->read(project.sourceEllipsoid) && m_target->read(project.projection.ellipsoid),
            "请填写有效的椭球参数");
}

void GnssEllipsoidTab::readValid(Project& project) const
{
    m_source->read(project.sourceEllipsoid);
    m_target->read(project.projection.ellipsoid);
}

GnssProjectionTab::GnssProjectionTab()
    : m_meridian(Named("projectionCentralMeridian", new CentralMeridianEdit(MeridianMask))),
      m_falseNorthing(MakeEdit("projectionFalseNorthing")),
      m_falseEasting(MakeEdit("projectionFalseEasting")), m_height(MakeEdit("projectionHeight")),
      m_latitude(MakeEdit("projectionAverageLatitude")), m_scale(MakeEdit("projectionScaleFactor")),
      m_includeZone(Named("projectionIncludeZone", new QCheckBox("加带号"))),
      m_northPositive(Named("projectionNorthPositive", new QCheckBox("X 正方向（北向）"))),
      m_eastPositive(Named("projectionEastPositive", new QCheckBox("Y 正方向（东向）"))),
      m_useAnomaly(Named("projectionAnomalyEnabled", new QCheckBox("使用常量高程异常 h-H (m)"))),
      m_anomaly(MakeEdit("projectionHeightAnomaly"))
{
    m_latitude->setToolTip("用于计算投影面高归算的平均曲率半径，不改变坐标原点");
    m_anomaly->setEnabled(false);
    auto* fields = Form({
        {"投影", Named("projectionType", new QLabel("高斯三度带"))},
        {"中央子午线", m_meridian},
        {"北向加常数 (m)", m_falseNorthing},
        {"东向加常数 (m)", m_falseEasting},
        {"投影面高程 (m)", m_height},
        {"平均纬度", m_latitude},
        {"比例尺因子", m_scale},
        {{}, RoVuzizUi::Group("高级", Row({m_includeZone, m_northPositive, m_eastPositive}))},
        {{}, Row({m_useAnomaly, Grow(m_anomaly)})},
    });
    setContent(
        Column({Named("projectionParameters", RoVuzizUi::Group("投影参数", fields)), Stretch()}));
    connect(m_useAnomaly, &QCheckBox::toggled, m_anomaly, &QWidget::setEnabled);
    connect(m_useAnomaly, &QCheckBox::toggled, this, &GnssProjectionTab::anomalyToggled);
}

// The mask's blank is a zero, so that `text()` would drop every zero: only `displayText()` holds.
GnssProjectionTab::Meridian GnssProjectionTab::meridian() const
{
    return {m_meridian->displayText(), m_filledMeridian.filled, m_filledMeridian.exact};
}

void GnssProjectionTab::setMeridian(const Meridian& meridian)
{
    m_filledMeridian = meridian;
    m_meridian->setInputMask((meridian.shown.startsWith('-') ? "-" : "") + QString(MeridianMask));
    m_meridian->setText(meridian.shown);
    m_meridian->setCursorPosition(0);
}

void GnssProjectionTab::fillFields(const Project& project)
{
    const GaussProjectionSettings& system = project.projection;
    const QString text = system.configured ? FormatDms(system.centralMeridian, 3) : QString();
    setMeridian({text, text, system.centralMeridian});
    SetNumberText(m_falseNorthing, system.falseNorthing, 3);
    SetNumberText(m_falseEasting, system.falseEasting, 3);
    SetNumberText(m_height, system.projectionHeight, 3);
    m_filledLatitude = FormatDms(system.averageLatitude, 2);
    m_latitude->setText(m_filledLatitude);
    SetNumberText(m_scale, system.scaleFactor, 9);
    m_includeZone->setChecked(system.includeZone);
    m_northPositive->setChecked(system.northPositive);
    m_eastPositive->setChecked(system.eastPositive);
    m_useAnomaly->setChecked(system.hasHeightAnomaly);
    SetNumberText(m_anomaly, system.heightAnomaly, 3);
}

double GnssProjectionTab::readMeridian() const
{
    static const QRegularExpression pattern(R"(^-?[0-9]{3}°[0-5][0-9]′[0-5][0-9]\.[0-9]{5}″$)");
    const QString text = m_meridian->displayText();
    if (text == m_filledMeridian.filled)
        return m_filledMeridian.exact;
    double degrees = 0;
    Require(pattern.match(text).hasMatch() &&
                JqShared::ParseDmsAngle(ToUtf8StdString(text), degrees),
            "中央子午线须完整填写为 000°00′00.00000″，分和秒须小于 60");
    return degrees;
}

bool GnssProjectionTab::readLatitude(double& degrees) const
{
    return m_latitude->text() == m_filledLatitude ||
           JqShared::ParseDmsAngle(ToUtf8StdString(m_latitude->text()), degrees);
}

void GnssProjectionTab::read(Project& project) const
{
    GaussProjectionSettings& system = project.projection;
    system.configured = true;
    system.zoneWidth = 3;
    system.includeZone = m_includeZone->isChecked();
    system.northPositive = m_northPositive->isChecked();
    system.eastPositive = m_eastPositive->isChecked();
    system.hasHeightAnomaly = m_useAnomaly->isChecked();
    system.centralMeridian = readMeridian();
    Require(readLatitude(system.averageLatitude) &&
                ReadNumber(m_falseNorthing, system.falseNorthing) &&
                ReadNumber(m_falseEasting, system.falseEasting) &&
                ReadNumber(m_height, system.projectionHeight) &&
                ReadNumber(m_scale, system.scaleFactor) &&
                (!system.hasHeightAnomaly || ReadNumber(m_anomaly, system.heightAnomaly)),
            "请填写有效的投影参数和角度");
}

void GnssProjectionTab::readValid(Project& project) const
{
    GaussProjectionSettings& system = project.projection;
    ReadNumber(m_falseNorthing, system.falseNorthing);
    ReadNumber(m_falseEasting, system.falseEasting);
    ReadNumber(m_scale, system.scaleFactor);
    ReadNumber(m_anomaly, system.heightAnomaly);
    readLatitude(system.averageLatitude);
    system.northPositive = m_northPositive->isChecked();
    system.eastPositive = m_eastPositive->isChecked();
    system.hasHeightAnomaly = m_useAnomaly->isChecked();
}

GnssFourParameterTab::GnssFourParameterTab()
    : m_northShift(MakeEdit("coordinateFour0")), m_eastShift(MakeEdit("coordinateFour1")),
      m_rotation(MakeEdit("coordinateFour2")), m_scale(MakeEdit("coordinateFour3"))
{
    auto* fields = Form({
        {"北向平移 CX (m)", m_northShift},
        {"东向平移 CY (m)", m_eastShift},
        {"旋转角 (°′″)", m_rotation},
        {"尺度 K", m_scale},
        {{}, MakeNoteLabel("K 为尺度比例，默认 1")},
    });
    setContent(Column(
        {Named("coordinateFourParameters", RoVuzizUi::Group("平面四参数", fields)), Stretch()}));
}

void GnssFourParameterTab::fillFields(const Project& project)
{
    const PlaneFitParameters& fit = project.projection.forward;
    SetNumberText(m_northShift, fit.CX, 3);
    SetNumberText(m_eastShift, fit.CY, 3);
    m_filledRotation = FormatDms(fit.Ra / JqAlgorithm::RadiansPerDegree, 3);
    m_rotation->setText(m_filledRotation);
    SetNumberText(m_scale, fit.Km, 9);
}

void GnssFourParameterTab::read(Project& project) const
{
    PlaneFitParameters& fit = project.projection.forward;
    const bool turned = m_rotation->text() != m_filledRotation;
    double degrees = 0;
    Require(ReadNumber(m_northShift, fit.CX) && ReadNumber(m_eastShift, fit.CY) &&
                ReadNumber(m_scale, fit.Km) &&
                (!turned || JqShared::ParseAngleText(ToUtf8StdString(m_rotation->text()), degrees)),
            "请填写有效的四参数");
    if (turned)
        fit.Ra = degrees * JqAlgorithm::RadiansPerDegree;
}

GnssHeightFitTab::GnssHeightFitTab()
    : m_model(Named("coordinateHeightType", new QComboBox)), m_formula(MakeNoteLabel()),
      m_form(Form({{"拟合模型", m_model}}))
{
    for (const HeightModel& model : HeightModels)
        m_model->addItem(model.name);
    for (int index = 0; QLineEdit * &edit : m_coefficients) {
        edit = MakeEdit(QString("coordinateHeight%1").arg(index));
        m_form->addRow(HeightCoefficientLabel(0, index++), edit);
    }
    m_form->addRow(m_formula);
    m_group = Named("coordinateHeightParameters", RoVuzizUi::Group("高程拟合", m_form));
    setContent(Column({m_group, Stretch()}));
    connect(m_model, &QComboBox::currentIndexChanged, this, &GnssHeightFitTab::onModelChanged);
    showCoefficients();
}

void GnssHeightFitTab::onModelChanged()
{
    for (std::size_t i = 0; i < m_coefficients.size(); ++i)
        ReadNumber(m_coefficients[i], m_fits[m_shownModel].*HeightCoefficients[i]);
    showCoefficients();
}

void GnssHeightFitTab::showCoefficients()
{
    m_shownModel = m_model->currentIndex();
    for (int index = 0; QLineEdit * edit : m_coefficients) {
        const double value = m_fits[m_shownModel].*HeightCoefficients[index];
        SetNumberText(edit, value, FormatCoefficient(value));
        static_cast<QLabel*>(m_form->labelForField(edit))
            ->setText(HeightCoefficientLabel(m_shownModel, index));
        m_form->setRowVisible(edit, index++ < JqDomain::HeightCoefficientCount(m_shownModel));
    }
    m_formula->setText(QString(HeightModels[m_shownModel].formula) +
                       "\nX、Y 为四参数变换前的投影坐标，h 为目标椭球大地高；长度单位为 m。");
}

void GnssHeightFitTab::setReplacedByAnomaly(bool replaced)
{
    m_group->setEnabled(!replaced);
}

void GnssHeightFitTab::fillFields(const Project& project)
{
    const PlaneFitParameters& fit = project.projection.forward;
    m_model->setCurrentIndex(fit.Type);
    m_fits = {};
    m_fits[fit.Type] = fit;
    showCoefficients();
}

void GnssHeightFitTab::read(Project& project) const
{
    if (!isEdited())
        return;
    PlaneFitParameters& fit = project.projection.forward;
    const PlaneFitParameters filled = fit;
    fit.Type = m_shownModel;
    for (std::size_t i = 0; i < m_coefficients.size(); ++i)
        Require(ReadNumber(m_coefficients[i], fit.*HeightCoefficients[i]),
                "请填写有效的高程拟合系数");
    // A model alone converts no heights: it is for the next fit. A loaded fit may be all zeros.
    if (fit != filled)
        project.projection.heightFittingConfigured =
            std::ranges::any_of(HeightCoefficients, [&fit](auto value) { return fit.*value != 0; });
}

GnssSevenParameterTab::GnssSevenParameterTab()
{
    QFormLayout* fields = Form({});
    for (std::size_t i = 0; i < m_fields.size(); ++i) {
        m_fields[i] = MakeEdit(QString("coordinateSeven%1").arg(i));
        fields->addRow(SevenParameterFields[i].label, m_fields[i]);
    }
    setContent(Column({
        Named("coordinateSevenParameters", RoVuzizUi::Group("地心七参数", fields)),
        MakeNoteLabel(
            "采用地心布尔莎七参数（坐标框架旋转约定）。先将源大地坐标换算为地心 XYZ，完成七参数变换后再按目标椭球投影。此处参数不参与三维约束前的自动残差筛查。"),
        Stretch(),
    }));
}

void GnssSevenParameterTab::fillFields(const Project& project)
{
    for (int index = 0; const auto& field : SevenParameterFields)
        SetNumberText(m_fields[index++],
                      project.projection.sevenForward.*field.value * field.shownFactor,
                      field.decimals);
}

void GnssSevenParameterTab::read(Project& project) const
{
    for (int index = 0; const auto& field : SevenParameterFields) {
        double shown = 0;
        Require(ReadNumber(m_fields[index++], shown), "请填写有效的地心七参数");
        double& stored = project.projection.sevenForward.*field.value;
        if (shown != stored * field.shownFactor) // there and back could change the last bit
            stored = shown / field.shownFactor;
    }
    project.projection.sevenInverse = {};
}

} // namespace DuVazuVa
