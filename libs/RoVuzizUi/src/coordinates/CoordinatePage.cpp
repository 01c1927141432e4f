#include "coordinates/CoordinatePage.h"

#include "coordinates/ParameterFileController.h"
#include "forms/Layouts.h"
#include "forms/Questions.h"

#include <QAction>
#include <QTabWidget>

namespace RoVuzizUi {

using namespace JqDomain;

struct CoordinatePage::Impl {
    ParameterPanel* panel = new ParameterPanel;
    LogPane* logText = new LogPane(LogPane::TimeOnly);
    CoordinateContext context{*panel, *logText};

    QTabWidget* pageTabs = new QTabWidget;
    ControlPointPage* controlPoints = new ControlPointPage(context);
    ConversionPage* conversion = new ConversionPage(context);
    SinglePointPage* singlePoint = new SinglePointPage(context);
    QVBoxLayout* rightSide = Column({Grow(pageTabs), logText});
    ParameterFileController files{context};

    CoordinateActions actions;
    CalculationMode* mode = nullptr;
};

CoordinatePage::CoordinatePage(const TabTitles& titles, QWidget* parent)
    : QWidget(parent), m(std::make_unique<Impl>())
{
    m->panel->setFixedWidth(260);
    m->logText->setFixedHeight(120);
    m->pageTabs->addTab(m->controlPoints, titles.controlPoints);
    m->pageTabs->addTab(m->conversion, titles.conversion);
    m->pageTabs->addTab(m->singlePoint, titles.singlePoint);
    setLayout(Padded(Row({m->panel, Grow(m->rightSide)}), 8, 8));

    connect(m->panel, &ParameterPanel::stateChanged, this,
            &CoordinatePage::refreshCoordinateTableHeaders);
    connect(&m->panel->jobs(), &ParameterJobs::takenOver, m->logText, &LogPane::appendWarning);
    connect(&m->panel->jobs(), &ParameterJobs::served, this, [this] { m->files.rememberJob(); });
    connect(m->pageTabs, &QTabWidget::currentChanged, this, &CoordinatePage::updateActionStates);
    for (auto* table : {&m->controlPoints->table(), &m->conversion->table()}) {
        connect(table, &PointTable::cellChanged, this, &CoordinatePage::updateActionStates);
        connect(table, &PointTable::rowsChanged, this, &CoordinatePage::updateActionStates);
    }
    connect(m->singlePoint, &SinglePointPage::conversionRequested, this, &CoordinatePage::convert);

    m->files.loadDefaultParameters();
    refreshCoordinateTableHeaders();
}

CoordinatePage::~CoordinatePage()
{
    // The pages refer to the context, and removing them must not reach this half-gone object.
    m->pageTabs->blockSignals(true);
    delete m->pageTabs;
}

const CoordinateContext& CoordinatePage::context() const
{
    return m->context;
}

QTabWidget& CoordinatePage::tabs() const
{
    return *m->pageTabs;
}

ControlPointPage& CoordinatePage::controlPointPage() const
{
    return *m->controlPoints;
}

ConversionPage& CoordinatePage::conversionPage() const
{
    return *m->conversion;
}

SinglePointPage& CoordinatePage::singlePointPage() const
{
    return *m->singlePoint;
}

void CoordinatePage::addBelowLog(QLayout* layout)
{
    m->rightSide->addLayout(layout);
}

void CoordinatePage::setActions(const CoordinateActions& actions)
{
    m->actions = actions;
    updateActionStates();
}

void CoordinatePage::setCalculationMode(CalculationMode* mode)
{
    m->mode = mode;
}

void CoordinatePage::importControlPointPairs()
{
    if (m->controlPoints->importControlPointPairs())
        m->pageTabs->setCurrentWidget(m->controlPoints);
}

void CoordinatePage::calculateT47Parameters()
{
    if (m->mode)
        m->mode->calculate();
    else
        m->controlPoints->calculateT47Parameters();
}

void CoordinatePage::importT47Parameters()
{
    if (m->files.importT47Parameters())
        m->controlPoints->noteMeridianOfFile();
}

void CoordinatePage::applyParametersToProject()
{
    if (!mayStoreFit())
        return;
    m->files.applyParametersToProject();
    noteStoredFit();
}

void CoordinatePage::saveParametersAs()
{
    if (!mayStoreFit())
        return;
    m->files.saveParametersAs();
    noteStoredFit();
}

bool CoordinatePage::mayStoreFit()
{
    return !m->controlPoints->isFitOutdated() || acceptsOutdatedFit("仍要保存现有参数吗？");
}

bool CoordinatePage::mayConvertByFit()
{
    if (!m->controlPoints->isFitOutdated())
        return true;
    if (!acceptsOutdatedFit("仍要用现有参数转换吗？"))
        return false;
    m->controlPoints->keepFit(); // asked once, not for each single point
    return true;
}

bool CoordinatePage::acceptsOutdatedFit(const QString& question)
{
    return Confirm(this, "控制点已改动",
                   "表中的控制点有改动或是新导入的，现有参数不是由它们算出的。\n"
                   "要使用表中的控制点，请先点击“参数计算”。\n\n" +
                       question);
}

void CoordinatePage::noteStoredFit()
{
    if (m->files.hasStoredParameters() && !m->controlPoints->isFitOutdated())
        m->controlPoints->table().noteSaved();
}

QStringList CoordinatePage::unsavedWork() const
{
    QStringList works;
    if (m->panel->parameters() && m->panel->method() != T47CalculationMethod::Standard2000 &&
        !m->files.hasStoredParameters())
        works << "计算得到的转换参数";
    for (int tab = 0; tab < m->pageTabs->count(); ++tab) {
        const auto tables = m->pageTabs->widget(tab)->findChildren<PointTable*>();
        if (std::ranges::any_of(tables, &PointTable::hasUnsavedEdits))
            works << QString("“%1”表格中录入的内容").arg(m->pageTabs->tabText(tab));
    }
    return works;
}

void CoordinatePage::importCalculationPoints()
{
    if (m->conversion->importCalculationPoints())
        m->pageTabs->setCurrentWidget(m->conversion);
}

void CoordinatePage::saveCalculationPoints()
{
    m->conversion->saveCalculationPoints();
}

void CoordinatePage::convert(bool inverse)
{
    if (!mayConvertByFit())
        return;
    const bool leadsBack = m->panel->leadsBack(inverse);
    if (m->pageTabs->currentWidget() == m->singlePoint)
        m->singlePoint->convertSinglePoint(leadsBack, m->conversion->angleStyle());
    else if (m->mode && !inverse)
        m->mode->convertTable();
    else
        m->conversion->convertBatch(leadsBack);
    if (const auto asked = m->panel->way(); asked && asked->isBack != leadsBack)
        m->logText->appendWarning(
            leadsBack ? "经纬度是按目标坐标系换算的；如果它们属于源坐标系，请点击“坐标计算”"
                      : "投影坐标是按源坐标系换算的；如果它们是目标坐标系的成果，请点击“坐标反算”");
    updateActionStates();
}

void CoordinatePage::refreshCoordinateTableHeaders()
{
    m->controlPoints->refreshHeaders();
    m->conversion->refreshHeaders();
    m->singlePoint->refreshHeaders();
    updateActionStates();
}

void CoordinatePage::updateActionStates()
{
    const auto enable = [](QAction* action, bool enabled) {
        if (action)
            action->setEnabled(enabled);
    };
    const bool standard = m->panel->method() == T47CalculationMethod::Standard2000;
    const bool canSave = bool(m->panel->parameters());
    const QWidget* shown = m->pageTabs->currentWidget();
    const bool canConvert =
        shown == m->singlePoint || (shown == m->conversion && m->conversion->hasInput());

    enable(m->actions.calculate, standard || m->controlPoints->hasNamedPoint());
    enable(m->actions.apply, canSave && (standard || m->panel->parametersPending()));
    enable(m->actions.saveAs, canSave);
    enable(m->actions.forward, canConvert);
    enable(m->actions.inverse, canConvert);
    enable(m->actions.savePoints, m->conversion->hasCompleteRow());
}

} // namespace RoVuzizUi
