#include "settings/GnssProjectSettingsDialog.h"

#include "forms/Layouts.h"
#include "gnss/quality/QualityStandards.h"
#include "tables/GnssDataTable.h"
#include "window/DialogWidgets.h"
#include "window/GnssStateController.h"
#include "window/NamedWidgets.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>

namespace DuVazuVa {

using namespace RoVuzizUi;
using JqAlgorithm::Gnss::QualityStandardCatalogue;

namespace {

class SettingSpinBox : public QDoubleSpinBox {
public:
    SettingSpinBox(int decimals, double minimum, double step, const QString& suffix = {})
    {
        setDecimals(decimals);
        setRange(minimum, 1e6);
        setSingleStep(step);
        setSuffix(suffix);
    }

    void fill(double stored)
    {
        setValue(stored);
        m_filled = value();
    }

    void read(double& stored) const
    {
        if (value() != m_filled)
            stored = value();
    }

private:
    double m_filled = 0;
};

} // namespace

struct GnssProjectSettingsDialog::Impl {
    QLineEdit* name = new QLineEdit;
    QComboBox* frame = new QComboBox;
    SettingSpinBox* factor = new SettingSpinBox(3, 0.001, 1);
    SettingSpinBox* fixedError =
        Named("gnssBaselineFixedError", new SettingSpinBox(4, 0, 0.001, " m"));
    SettingSpinBox* proportionalError =
        Named("gnssBaselineProportionalError", new SettingSpinBox(2, 0, 0.1, " ppm"));
    QComboBox* standard = new QComboBox;
    QComboBox* grade = new QComboBox;
    GnssDataTable* limits = MakeDataTable("gnssGradeLimits", {"参数名称", "值"});

    const JqDomain::Gnss::QualityStandardChoice& chosenStandard() const
    {
        return QualityStandardCatalogue().at(standard->currentIndex());
    }

    const JqDomain::Gnss::QualityGradeChoice& chosenGrade() const
    {
        return chosenStandard().grades.at(grade->currentIndex());
    }
};

GnssProjectSettingsDialog::GnssProjectSettingsDialog(GnssStateController& state, QWidget* parent)
    : QDialog(parent), m_state(state), m(std::make_unique<Impl>())
{
    setObjectName("gnssProjectSettings");
    setWindowTitle("工程设置");
    resize(800, 640);
    m->name->setPlaceholderText("可留空");
    m->frame->addItem("CGCS2000");
    m->frame->setToolTip("当前工具统一采用 2000 国家大地坐标系（CGCS2000）");
    m->factor->setToolTip("默认设置值为 10；建议网参考因子由每次平差残差自动计算");
    m->standard->setMinimumWidth(560);
    m->standard->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m->limits->setSelectionMode(QAbstractItemView::NoSelection);
    m->limits->verticalHeader()->hide();

    auto* formula = MakeTextLabel(
        "限差 = 3√(a²+(b×D/1000000)²)，a、D 单位为米。自由网比较 XYZ 改正数，约束模式比较约束前后改正数较差。");
    auto* note = MakeTextLabel(
        "新工程默认采用 GB/T 18314—2024 D级，设置网参考因子默认为 10；建议网参考因子由每次平差残差自动计算。工程名称可以留空；坐标框架固定为 CGCS2000。没有坐标历元时仍可计算，但不进行历元转换。规范参数由程序内置，不能手工改写；报告只采用当前选中的规范和等级，不混用其他限差。");
    note->setStyleSheet("color:#52647a;padding:4px 2px");
    auto* buttons = MakeOkCancelBox(this);
    setLayout(Column({
        Group("工程",
              Form({{"工程名称", m->name}, {"坐标框架", m->frame}, {"设置网参考因子", m->factor}})),
        Group(
            "基线分量检核",
            Form({{"固定误差", m->fixedError}, {"比例误差", m->proportionalError}, {{}, formula}})),
        Grow(Group("规范限差", Column({Form({{"测量规范", m->standard}, {"控制等级", m->grade}}),
                                       "等级参数（只读）", Grow(m->limits)}))),
        note,
        buttons,
    }));

    const auto& project = state.project();
    m->name->setText(ToQString(project.name));
    m->factor->fill(project.configuredNetworkReferenceFactor);
    m->fixedError->fill(project.baselineCheckFixedError);
    m->proportionalError->fill(project.baselineCheckProportionalErrorPpm);
    fillStandards();
    fillGrades(project.qualityGrade);

    connect(m->standard, &QComboBox::currentIndexChanged, this, [this] { fillGrades({}); });
    connect(m->grade, &QComboBox::currentIndexChanged, this,
            &GnssProjectSettingsDialog::fillLimits);
}

GnssProjectSettingsDialog::~GnssProjectSettingsDialog() = default;

void GnssProjectSettingsDialog::fillStandards()
{
    for (const auto& standard : QualityStandardCatalogue()) {
        m->standard->addItem(ToQString(standard.name), ToQString(standard.code));
        m->standard->setItemData(m->standard->count() - 1, ToQString(standard.name),
                                 Qt::ToolTipRole);
    }
    m->standard->setCurrentIndex(
        std::max(0, m->standard->findData(ToQString(m_state.project().qualityStandard))));
}

void GnssProjectSettingsDialog::fillGrades(const std::string& preferredCode)
{
    const auto& standard = m->chosenStandard();
    m->standard->setToolTip(m->standard->currentText());
    const QSignalBlocker blocker(m->grade);
    m->grade->clear();
    for (const auto& grade : standard.grades)
        m->grade->addItem(ToQString(grade.name), ToQString(grade.code));
    const QString code = ToQString(preferredCode.empty() ? standard.defaultGrade : preferredCode);
    m->grade->setCurrentIndex(std::max(0, m->grade->findData(code)));
    fillLimits();
}

void GnssProjectSettingsDialog::fillLimits()
{
    const auto& limits = m->chosenGrade().limits;
    const TableFill fill(m->limits, limits.size());
    for (int index = 0; const auto& limit : limits)
        m->limits->setRow(index++, {ToQString(limit.label), ToQString(limit.value)});
}

void GnssProjectSettingsDialog::accept()
{
    JqDomain::Gnss::Project edited = m_state.project();
    const QString name = m->name->text().trimmed();
    edited.name = name.isEmpty() ? "未命名控制网" : ToUtf8StdString(name);
    edited.frame = ToUtf8StdString(m->frame->currentText());
    m->factor->read(edited.configuredNetworkReferenceFactor);
    m->fixedError->read(edited.baselineCheckFixedError);
    m->proportionalError->read(edited.baselineCheckProportionalErrorPpm);
    edited.qualityStandard = m->chosenStandard().code;
    edited.qualityGrade = m->chosenGrade().code;
    if (const std::string error = m_state.controller().UpdateSettings(edited); !error.empty())
        return m_state.showError(ToQString(error));
    QDialog::accept();
}

} // namespace DuVazuVa
