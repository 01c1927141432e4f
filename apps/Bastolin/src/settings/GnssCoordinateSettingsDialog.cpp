#include "settings/GnssCoordinateSettingsDialog.h"

#include "files/SiblingPath.h"
#include "forms/Choosers.h"
#include "forms/ErrorLabel.h"
#include "forms/Layouts.h"
#include "forms/Questions.h"
#include "gnss/conversion/CommonPointFit.h"
#include "gnss/conversion/CoordinateSystemExchange.h"
#include "gnss/conversion/FitChecks.h"
#include "gnss/conversion/ResultWarnings.h"
#include "settings/GnssCommonPointPage.h"
#include "settings/GnssCoordinateTabs.h"
#include "tables/GnssTexts.h"
#include "window/DialogWidgets.h"
#include "window/GnssStateController.h"
#include "window/NamedWidgets.h"

#include <QDialogButtonBox>
#include <QFileInfo>
#include <QTabWidget>

namespace DuVazuVa {

using namespace RoVuzizUi;
using JqAlgorithm::Gnss::PresentCommonPoints;
using JqService::GnssAdjustmentService;
using JqWorkflow::GnssProjectController;

namespace {

const AnswerTexts KeepOrReturn{"仍用原参数", "返回"};

/// A common point that was added and never filled in.
bool IsBlank(const JqDomain::Gnss::CommonPointRow& point)
{
    return std::ranges::all_of(point.texts, &std::string::empty);
}

/// The plane from which the fitted parameters lead on.
JqDomain::GaussProjectionSettings PlaneOf(JqDomain::GaussProjectionSettings system)
{
    system.configured = true;
    if (!system.includeZone)
        system.zoneWidth = 3; // it only decides the zone's number
    system.hasHeightAnomaly = system.heightFittingConfigured = false;
    system.heightAnomaly = 0;
    system.forward = system.inverse = {};
    system.sevenForward = system.sevenInverse = {};
    return system;
}

/// The plane has changed, and parameters that were fitted on the one before are still there.
bool HasFitOfOtherPlane(const JqDomain::GaussProjectionSettings& before,
                        const JqDomain::GaussProjectionSettings& now)
{
    const auto fourParameters = [](const JqDomain::PlaneFitParameters& fit) {
        return std::tuple(fit.CX, fit.CY, fit.Ra, fit.Km);
    };
    const auto heightFit = [](const JqDomain::PlaneFitParameters& fit) {
        return std::tuple(fit.Type, fit.a, fit.b, fit.c, fit.d, fit.e, fit.f);
    };
    const bool keepsFour =
        fourParameters(now.forward) == fourParameters(before.forward) && HasFourParameters(now);
    const bool keepsHeight = now.heightFittingConfigured && !now.hasHeightAnomaly &&
                             now.forward.Type != 0 &&
                             heightFit(now.forward) == heightFit(before.forward);
    return (keepsFour || keepsHeight) && PlaneOf(now) != PlaneOf(before);
}

} // namespace

struct GnssCoordinateSettingsDialog::Impl {
    explicit Impl(const GnssProjectController& controller)
        : commonPoints(new GnssCommonPointPage(controller))
    {
    }

    QTabWidget* tabs = Named("coordinateSettingsTabs", new QTabWidget);
    GnssEllipsoidTab* ellipsoids = new GnssEllipsoidTab;
    GnssProjectionTab* projection = new GnssProjectionTab;
    GnssFourParameterTab* four = new GnssFourParameterTab;
    GnssHeightFitTab* height = new GnssHeightFitTab;
    GnssSevenParameterTab* seven = new GnssSevenParameterTab;
    GnssCommonPointPage* commonPoints;
    QLabel* fileStatus = Named("coordinateFileStatus", MakeTextLabel());
    ErrorLabel* error = Named("coordinateSettingsError", new ErrorLabel);

    std::array<GnssCoordinateTab*, 5> settingsTabs() const
    {
        return {ellipsoids, projection, four, height, seven};
    }

    GnssCommonPointPage::Points filledPoints() const
    {
        auto points = commonPoints->points();
        std::erase_if(points, IsBlank);
        return points;
    }

    /// Groups that are untouched keep their stored inverse.
    void read(Project& project) const
    {
        project.coordinateParameterRows = filledPoints();
        ellipsoids->read(project);
        projection->read(project);
        if (seven->isEdited())
            seven->read(project);
        if (four->isEdited() || height->isEdited()) {
            four->read(project);
            height->read(project);
            auto& system = project.projection;
            Require(system.forward.Km > JqDomain::SmallestScaleFactor, "四参数尺度必须为正数");
            system.inverse = InvertFourParameters(system.forward);
        }
    }
};

GnssCoordinateSettingsDialog::GnssCoordinateSettingsDialog(GnssStateController& state,
                                                           QWidget* parent)
    : QDialog(parent), m_state(state), m(std::make_unique<Impl>(state.controller()))
{
    setObjectName("gnssCoordinateSettings");
    setWindowTitle("坐标系统设置");
    resize(900, 680); // a common point's switches and residuals are in view together
    m->tabs->addTab(m->ellipsoids, "椭球");
    m->tabs->addTab(m->projection, "投影");
    m->tabs->addTab(m->four, "平面转换");
    m->tabs->addTab(m->height, "高程拟合");
    m->tabs->addTab(m->seven, "空间转换");
    m->tabs->setTabToolTip(
        m->tabs->addTab(m->commonPoints, "参数计算"),
        "采用项目控制点或导入七列共同点，计算四参数及高程拟合。项目来源使用原经纬度和大地高，独立于网平差；应用到本对话框后，点击确定才提交工程。");

    auto* buttons = MakeOkCancelBox(this);
    auto* reset = AddActionButton(buttons, "恢复默认设置", "coordinateResetDefaults");
    reset->setToolTip("保留中央子午线和共同点，其余坐标设置恢复默认；点击确定提交，取消撤销。");
    auto* load = AddActionButton(buttons, "加载 T47…", "coordinateLoadT47");
    auto* save = AddActionButton(buttons, "导出 T47…", "coordinateSaveT47");
    setLayout(Column({Grow(m->tabs), m->fileStatus, m->error, buttons}));

    using Dialog = GnssCoordinateSettingsDialog;
    connect(reset, &QPushButton::clicked, this, &Dialog::restoreDefaults);
    connect(load, &QPushButton::clicked, this, &Dialog::loadT47);
    connect(save, &QPushButton::clicked, this, &Dialog::exportT47);
    connectTabs();
    Project project = state.project();
    project.coordinateParameterRows = PresentCommonPoints(project);
    fill(std::move(project));
    m->commonPoints->setPoints(m_project.coordinateParameterRows);
}

GnssCoordinateSettingsDialog::~GnssCoordinateSettingsDialog() = default;

void GnssCoordinateSettingsDialog::connectTabs()
{
    using Page = GnssCommonPointPage;
    for (const GnssCoordinateTab* tab : m->settingsTabs())
        connect(tab, &GnssCoordinateTab::changed, m->commonPoints, &Page::dropFit);
    connect(m->projection, &GnssProjectionTab::anomalyToggled, m->height,
            &GnssHeightFitTab::setReplacedByAnomaly);
    connect(m->commonPoints, &Page::failed, m->error, &ErrorLabel::showError);
    connect(m->commonPoints, &Page::pointsReplaced, m->error, &QWidget::hide);
    connect(m->commonPoints, &Page::applyRequested, this, &GnssCoordinateSettingsDialog::applyFit);
    connect(m->commonPoints, &Page::fitRequested, this, [this] {
        if (const auto project = read())
            m->commonPoints->fit(*project);
    });
}

void GnssCoordinateSettingsDialog::fill(Project project)
{
    m_project = std::move(project);
    for (GnssCoordinateTab* tab : m->settingsTabs())
        tab->fill(m_project);
    m->commonPoints->dropFit();
}

bool GnssCoordinateSettingsDialog::succeeded(const std::string& error)
{
    if (error.empty())
        m->error->hide();
    else
        m->error->showError(ToQString(error));
    return error.empty();
}

std::optional<JqDomain::Gnss::Project> GnssCoordinateSettingsDialog::read()
{
    Project project = m_project;
    std::string error;
    if (JqShared::Attempt(&error, [&] { m->read(project); }))
        error = JqAlgorithm::Gnss::ValidateCoordinateSettings(project);
    return succeeded(error) ? std::optional(std::move(project)) : std::nullopt;
}

bool GnssCoordinateSettingsDialog::acceptsFit(const JqDomain::GaussProjectionSettings& system)
{
    return !HasFitOfOtherPlane(m_project.projection, system) ||
           Confirm(this, "参数与投影不符",
                   "投影已经改变，而“平面转换”或“高程拟合”的参数是按原来的投影求得的，"
                   "用在现在的投影上坐标会出错。请先在“参数计算”页重新计算。\n\n"
                   "仍然保留这些参数吗？",
                   KeepOrReturn);
}

bool GnssCoordinateSettingsDialog::acceptsHeights(const JqDomain::GaussProjectionSettings& system)
{
    return !HasTargetConversion(m_project.projection) || HasTargetConversion(system) ||
           m_project.projection.forward.Type == system.forward.Type ||
           AskToProceed(this, "高程拟合没有系数",
                        "“高程拟合”页换了模型，但还没有计算系数：成果将只有大地高，没有高程 H。"
                        "要得到高程 H，请先在“参数计算”页计算并应用参数。",
                        "不转换高程");
}

bool GnssCoordinateSettingsDialog::settlesFit()
{
    const auto project = read();
    if (!project)
        return false;
    const auto& system = project->projection;
    if (!m->commonPoints->hasFit()) {
        const JqDomain::PlaneFitParameters none{.Type = system.forward.Type};
        return system.forward == none ||
               project->coordinateParameterRows == m_project.coordinateParameterRows ||
               Confirm(this, "共同点已改动",
                       "共同点有改动或是新导入的，现有的转换参数不是由它们算出的。要使用它们，"
                       "请先在“参数计算”页计算并应用参数。\n\n仍然保留现有参数吗？",
                       KeepOrReturn);
    }
    auto applied = system;
    m->commonPoints->applyFit(applied);
    if (applied.forward == system.forward &&
        applied.heightFittingConfigured == system.heightFittingConfigured)
        return true;
    const auto applies = AskYesOrNo(
        this, "参数尚未应用", "“参数计算”页算出的参数还没有应用。现在应用吗？", QMessageBox::Yes);
    if (applies.value_or(false))
        m->commonPoints->requestApply();
    return applies && (!*applies || !m->commonPoints->hasFit());
}

void GnssCoordinateSettingsDialog::restoreDefaults()
{
    const auto meridian = m->projection->meridian();
    Project defaults = m_project;
    defaults.sourceEllipsoid = {};
    defaults.projection = Project().projection;
    fill(std::move(defaults));
    m->projection->setMeridian(meridian);
    m_hasAppliedFit = false;
    m->commonPoints->chooseBothFits();
    m->commonPoints->setStatus(
        "已恢复默认设置，中央子午线及共同点已保留，请重新计算。点击确定提交工程。");
    m->error->hide();
    m->fileStatus->clear();
}

void GnssCoordinateSettingsDialog::loadT47()
{
    m->error->hide();
    const QString path = ChooseOpenFile(
        this, {"加载坐标系统 T47", "T47 参数 (*.t47 *.T47)", {}, m_state.projectPath()});
    if (path.isEmpty())
        return;
    Project project = m_project;
    m->ellipsoids->readValid(project);
    m->projection->readValid(project);
    if (!succeeded(GnssAdjustmentService::ImportT47Settings(ToUtf8StdString(path), project)))
        return;
    fill(std::move(project));
    m_hasAppliedFit = false;
    QString status = "已加载 " + QFileInfo(path).fileName() +
                     "。旧文件未提供的椭球及投影附加项保留当前设置，请核对后确定。";
    if (JqAlgorithm::Gnss::LeavesHeightsAlone(m_project.projection))
        status += "\n文件的高程拟合系数全部为 0，成果中的高程 H 将等于大地高。";
    m->fileStatus->setText(status);
    m->tabs->setCurrentWidget(m->projection);
}

void GnssCoordinateSettingsDialog::exportT47()
{
    if (!settlesFit())
        return;
    const auto project = read();
    if (!project || !acceptsFit(project->projection) || !acceptsHeights(project->projection))
        return;
    const QString path = ChooseSaveFile(this, {"导出坐标系统 T47",
                                               "T47 参数 (*.t47)",
                                               {},
                                               JqIO::SiblingPath(m_state.projectPath(), ".t47")});
    if (path.isEmpty() ||
        !succeeded(GnssAdjustmentService::ExportT47Settings(ToUtf8StdString(path), *project)))
        return;
    QString status = "已导出 " + QFileInfo(path).fileName() +
                     "；包含各页组合设置，请使用支持第三版坐标系统扩展的 VeZEVO 加载。";
    if (!JqDomain::HasTargetConversion(project->projection))
        status += "\n此文件不含高程拟合，用它转换后高程仍是大地高。";
    if (JqAlgorithm::Gnss::MakeT47Settings(*project).model == JqDomain::ConversionModel::Combined)
        status +=
            "\n此文件既有七参数或椭球变换，又有平面转换或高程改正，只有 Bastolin 能用。其他程序要用时，请在 Pelorin 里用控制点另求参数。";
    if (const auto warning = JqAlgorithm::Gnss::FindApproximateFit(*project); !warning.empty())
        status += "\n" + ToQString(warning) + "。";
    auto doubts =
        JqAlgorithm::Gnss::FindKnownDoubts(*project, m_state.controller().LastAcceptedOrEmpty());
    if (HasFourParameters(project->projection))
        doubts.offset.clear(); // of the network; the parameters are none the worse
    for (const std::string& statement : doubts.Statements())
        status += "\n" + ToQString(statement) + "。";
    m->fileStatus->setText(status);
    if (!doubts.warnings.empty())
        m->error->showError("T47 已导出，但" + ToQStringList(doubts.warnings).join("。") +
                            "，再导出一次。");
}

void GnssCoordinateSettingsDialog::applyFit()
{
    auto project = read();
    if (!project)
        return;
    auto kept = project->projection;
    if (m->commonPoints->usesPlaneFit())
        kept.forward = WithoutFourParameters(kept.forward);
    if (m->commonPoints->usesHeightFit())
        kept.heightFittingConfigured = false;
    if (!acceptsFit(kept))
        return;
    m->commonPoints->applyFit(project->projection);
    m->commonPoints->takeFit(project->commonPointFit);
    if (!acceptsHeights(project->projection))
        return;
    QString status =
        "有效参数已填入本对话框；点击确定提交工程，取消则撤销。未成功拟合的分量保留原设置。";
    // Heights that the question took in were never shown with their residuals.
    if (m->commonPoints->usesHeightFit())
        status += QString("\n高程残差最大 %1 m。")
                      .arg(FormatNumberText(m->commonPoints->largestHeightResidual(), 4));
    fill(std::move(*project));
    m_hasAppliedFit = true;
    m->commonPoints->setStatus(status);
}

void GnssCoordinateSettingsDialog::accept()
{
    if (!settlesFit())
        return;
    if (const auto project = read(); project && acceptsFit(project->projection) &&
                                     acceptsHeights(project->projection) &&
                                     succeeded(m_state.controller().UpdateSettings(*project)))
        QDialog::accept();
}

void GnssCoordinateSettingsDialog::reject()
{
    const Project& stored = m_state.project();
    const auto points = m->filledPoints();
    const bool losesPoints = points != PresentCommonPoints(stored) && !points.empty();
    const bool losesFit =
        m_hasAppliedFit && m_project.projection.forward != stored.projection.forward;
    if (MayDiscard(
            this, "关闭坐标系统设置",
            {losesPoints ? QString("“参数计算”页的 %1 个共同点").arg(points.size()) : QString(),
             losesFit ? "已应用的转换参数" : QString()}))
        QDialog::reject();
}

} // namespace DuVazuVa
