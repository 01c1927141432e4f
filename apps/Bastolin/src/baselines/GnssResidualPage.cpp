#include "baselines/GnssResidualPage.h"

#include "baselines/GnssResidualChart.h"
#include "baselines/GnssSatelliteTimeline.h"
#include "forms/Layouts.h"
#include "tables/GnssTexts.h"
#include "window/DialogWidgets.h"
#include "window/NamedWidgets.h"
#include "window/WarningBox.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QLabel>
#include <QSplitter>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

QDateTimeEdit* TimeEdit(const QString& objectName)
{
    auto* edit = Named(objectName, new QDateTimeEdit);
    edit->setTimeSpec(Qt::UTC);
    edit->setDisplayFormat("yyyy-MM-dd HH:mm:ss.zzz");
    edit->setCalendarPopup(true);
    edit->setKeyboardTracking(false); // half-typed times lie outside the period
    return edit;
}

QLabel* BandLegend(int band)
{
    auto* label = new QLabel(QString("━ 频段 %1").arg(band));
    label->setStyleSheet("color:" + BandColor(band).name());
    return label;
}

/// Moves within the entries from `first` on.
void Step(QComboBox* box, int by, int first = 0)
{
    if (const int index = box->currentIndex() + by; index >= first && index < box->count())
        box->setCurrentIndex(index);
}

/// Changes when the task must be read again; an edit of its satellites leaves it.
QString LoadKey(const BaselineTask* task)
{
    if (!task)
        return {};
    return ToQStringList({task->id, task->outputDirectory, task->outputVersion,
                          std::to_string(task->startGps), std::to_string(task->endGps)})
        .join('\n');
}

QString SummaryText(const BaselineTask* task)
{
    if (!task)
        return "请选择关联原始观测的基线";
    QString text = ToQString(task->from + " → " + task->to + "    " + task->state);
    if (!task->hasResult)
        return text;
    const Baseline& result = task->result;
    text += QString("    %1    Ratio %2    RMS %3 m    解算历元 %4")
                .arg(ToQString(result.frequencyMode),
                     result.hasRatio ? FormatNumberText(result.ratio, 2) : "—",
                     result.hasRms ? FormatNumberText(result.rms, 4) : "—",
                     QString::number(result.solutionEpochs));
    return task->current ? text : text + "    上次成果，仅供查看，当前选择待重算";
}

QString NoteText(const GnssResidualModel& model)
{
    if (model.isLoading())
        return "正在读取本条基线的卫星时段和残差…";
    const QString message = ToQString(model.plot().message);
    if (!model.plot().loaded)
        return message;
    return (message.isEmpty() ? message : message + "。") +
           QString("  显示 %1 颗，自动整星剔除隐藏 %2 颗。拖动选择时段；曲线上滚轮仅缩放纵轴，"
                   "横轴固定为基线完整时段。斜线区为人工剔除，灰色虚线为自动剔除。")
               .arg(model.rows().size())
               .arg(model.hiddenCount());
}

} // namespace

struct GnssResidualPage::Widgets {
    GnssSatelliteTimeline* timeline;
    GnssResidualChart* chart;

    QComboBox* task = Named("gnssResidualTask", new QComboBox);
    QPushButton* previous = IconButton("gnssResidualPrevious", "上一条", "previous");
    QPushButton* next = IconButton("gnssResidualNext", "下一条", "next");
    QPushButton* settings = IconButton("gnssResidualSettings", "设置", "settings");
    QPushButton* solve = IconButton("gnssResidualSolve", "解算", "residual");
    QPushButton* undo = IconButton("gnssResidualUndo", "撤销", "undo");
    QPushButton* clear = IconButton("gnssResidualClear", "清除人工编辑", "clear-edits");
    QLabel* summary = Named("gnssResidualSummary", MakeTextLabel());
    QCheckBox* hideAutomatic =
        Named("gnssHideAutomaticSatellites", new QCheckBox("隐藏自动剔除卫星"));

    QComboBox* satellite = Named("gnssResidualSatellite", new QComboBox);
    QPushButton* previousSatellite =
        IconButton("gnssResidualPreviousSatellite", "上一颗", "satellite-previous");
    QPushButton* nextSatellite =
        IconButton("gnssResidualNextSatellite", "下一颗", "satellite-next");
    QPushButton* allSatellites =
        IconButton("gnssResidualAllSatellites", "显示全部卫星", "all-satellites",
                   "恢复全部卫星曲线显示，不改变卫星处理勾选");
    QPushButton* fit =
        IconButton("gnssResidualFit", "纵向复位", "reset-scale", "恢复纵轴范围至 ±0.01 米");

    QLabel* edited = new QLabel;
    QDateTimeEdit* rangeStart = TimeEdit("gnssResidualRangeStart");
    QDateTimeEdit* rangeEnd = TimeEdit("gnssResidualRangeEnd");
    QPushButton* exclude = IconButton("gnssResidualExclude", "剔除选中时段", "exclude-range");
    QPushButton* keep = IconButton("gnssResidualKeep", "只保留选中时段", "keep-range");
    QPushButton* restore = IconButton("gnssResidualRestore", "恢复选中时段", "refresh");
    QLabel* note = Named("gnssResidualNote", MakeTextLabel());

    QSplitter* buildSplitter() const
    {
        satellite->setMinimumWidth(105);
        auto* splitter = Named("gnssResidualSplitter", new QSplitter(Qt::Vertical));
        splitter->addWidget(timeline);
        splitter->addWidget(Panel(Padded(Column({
                                             Row({"残差曲线", satellite, previousSatellite,
                                                  nextSatellite, allSatellites, Stretch(), fit}),
                                             Grow(chart),
                                         }),
                                         0, 4)));
        splitter->setCollapsible(1, false);
        splitter->setStretchFactor(0, 1);
        splitter->setStretchFactor(1, 1);
        splitter->setSizes({210, 200});
        return splitter;
    }

    QLayout* buildLayout() const
    {
        task->setMinimumWidth(170);
        task->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        hideAutomatic->setChecked(true);
        hideAutomatic->setToolTip("只隐藏最终采用解算中整颗自动剔除的卫星；取消勾选可查看原因。"
                                  "显示开关不改变处理输入。");
        auto* layout = Column({
            Row({"基线", Grow(task), previous, next, settings, solve, undo, clear}),
            summary,
            Row({hideAutomatic, Spacing{10}, BandLegend(1), BandLegend(2), BandLegend(3),
                 BandLegend(4), Stretch()}),
            Grow(buildSplitter()),
            Row({edited, rangeStart, rangeEnd, "UTC", Stretch()}),
            Row({exclude, keep, restore, Stretch()}),
            note,
        });
        layout->setContentsMargins(4, 6, 4, 4);
        layout->setSpacing(7);
        return layout;
    }
};

GnssResidualPage::GnssResidualPage(GnssContext& context)
    : GnssPage(context),
      m(new Widgets{new GnssSatelliteTimeline(m_model), new GnssResidualChart(m_model)})
{
    setObjectName("gnssResidualPage");
    setLayout(m->buildLayout());
    connectTaskControls();
    connectSatelliteControls();
    connectEditControls();

    connect(&m_model, &GnssResidualModel::rowsChanged, this, &GnssResidualPage::fillSatelliteList);
    connect(&m_model, &GnssResidualModel::rangeChanged, this, &GnssResidualPage::showRange);
    connect(&m_model, &GnssResidualModel::changed, this, &GnssResidualPage::updateControls);
    connect(&state(), &GnssStateController::projectReplaced, this,
            &GnssResidualPage::forgetProject);
    connect(&state(), &GnssStateController::stopBackgroundWork, this, &GnssResidualPage::dropRead);
    connect(&m_job, &JqShared::BackgroundJob::failed, this, [this](const QString& message) {
        ResidualSeries nothing;
        nothing.plot.message = ToUtf8StdString(message);
        onLoaded(std::move(nothing));
    });
    fillSatelliteList();
}

// The widgets outlive this object's members, and an edit reports its text when it is hidden.
GnssResidualPage::~GnssResidualPage()
{
    m->rangeStart->disconnect(this);
    m->rangeEnd->disconnect(this);
}

void GnssResidualPage::connectTaskControls()
{
    connect(m->task, &QComboBox::currentIndexChanged, this,
            [this](int index) { selection().selectItem(m_taskIds.value(index), true); });
    connect(m->previous, &QPushButton::clicked, this, [this] { Step(m->task, -1); });
    connect(m->next, &QPushButton::clicked, this, [this] { Step(m->task, 1); });
    connect(m->settings, &QPushButton::clicked, this,
            [this] { emit context().requests.configureTask(QString(m_taskId)); });
    connect(m->solve, &QPushButton::clicked, this, &GnssResidualPage::solve);
}

void GnssResidualPage::connectSatelliteControls()
{
    connect(m->hideAutomatic, &QCheckBox::toggled, &m_model,
            &GnssResidualModel::setAutomaticHidden);
    connect(m->satellite, &QComboBox::currentIndexChanged, this,
            [this] { m_model.selectSatellite(m->satellite->currentData().toString()); });
    connect(m->previousSatellite, &QPushButton::clicked, this,
            [this] { Step(m->satellite, -1, 1); });
    connect(m->nextSatellite, &QPushButton::clicked, this, [this] { Step(m->satellite, 1); });
    connect(m->allSatellites, &QPushButton::clicked, this, [this] {
        m->hideAutomatic->setChecked(false);
        m_model.selectSatellite({});
    });
    connect(m->fit, &QPushButton::clicked, this, [this] { m_model.setZoom(1); });
}

void GnssResidualPage::connectEditControls()
{
    for (QDateTimeEdit* edit : {m->rangeStart, m->rangeEnd})
        connect(edit, &QDateTimeEdit::dateTimeChanged, this, [this] {
            m_model.setRange(UtcDateTimeToGps(m->rangeStart->dateTime()),
                             UtcDateTimeToGps(m->rangeEnd->dateTime()));
        });
    connect(m->exclude, &QPushButton::clicked, this, [this] { editRange("exclude"); });
    connect(m->keep, &QPushButton::clicked, this, [this] { editRange("keep-only"); });
    connect(m->restore, &QPushButton::clicked, this, [this] { editRange("restore"); });
    connect(m->undo, &QPushButton::clicked, this, &GnssResidualPage::undo);
    connect(m->clear, &QPushButton::clicked, this, &GnssResidualPage::clearEdits);
    connect(m->timeline, &GnssSatelliteTimeline::toggleRequested, this,
            &GnssResidualPage::toggleSatellite);
    connect(m->timeline, &GnssSatelliteTimeline::menuRequested, this,
            &GnssResidualPage::showRangeMenu);
    connect(m->chart, &GnssResidualChart::menuRequested, this, &GnssResidualPage::showRangeMenu);
}

const BaselineTask* GnssResidualPage::currentTask() const
{
    return state().findTask(m_taskId);
}

// ---- Showing

void GnssResidualPage::refresh()
{
    fillTaskList();
    showTask();
}

void GnssResidualPage::showSelection(SelectionOrigin)
{
    if (selection().lastTaskId() != m_taskId)
        showTask();
}

void GnssResidualPage::fillTaskList()
{
    QStringList ids;
    for (const BaselineTask& task : project().tasks)
        ids << ToQString(task.id);
    if (std::exchange(m_taskIds, ids) == ids)
        return;
    const QSignalBlocker blocker(m->task);
    m->task->clear();
    m->task->addItems(ids);
}

void GnssResidualPage::showTask()
{
    if (state().findTask(selection().lastTaskId()))
        m_taskId = selection().lastTaskId();
    else if (!currentTask())
        m_taskId = m_taskIds.value(0);
    const QSignalBlocker blocker(m->task);
    m->task->setCurrentIndex(int(m_taskIds.indexOf(m_taskId)));

    const BaselineTask* task = currentTask();
    m->summary->setText(SummaryText(task));
    m_model.setSelections(task ? task->observationSelections : GnssResidualModel::Selections());
    load();
    m_model.setActivity(m_job.isRunning(), state().isLocked());
}

void GnssResidualPage::fillSatelliteList()
{
    const QSignalBlocker blocker(m->satellite);
    m->satellite->clear();
    m->satellite->addItem("全部卫星", QString());
    for (const QString& name : m_model.rows())
        m->satellite->addItem(name, name);
}

void GnssResidualPage::showRange()
{
    if (!m_model.plot().loaded)
        return;
    const QSignalBlocker startBlocker(m->rangeStart);
    const QSignalBlocker endBlocker(m->rangeEnd);
    m->rangeStart->setDateTime(GpsToUtcDateTime(m_model.rangeStart()));
    m->rangeEnd->setDateTime(GpsToUtcDateTime(m_model.rangeEnd()));
}

void GnssResidualPage::updateControls()
{
    const QString& satellite = m_model.selectedSatellite();
    const int index = int(m_model.rows().indexOf(satellite)) + 1;
    const QSignalBlocker blocker(m->satellite);
    m->satellite->setCurrentIndex(index);
    m->edited->setText("编辑卫星：" + (satellite.isEmpty() ? "请选择一颗" : satellite));
    m->note->setText(NoteText(m_model));

    const BaselineTask* task = currentTask();
    const bool editable = task && m_model.isEditable();
    const bool ready = editable && m_model.plot().loaded;
    const bool browsable = m_model.plot().loaded && !m_model.rows().isEmpty();
    m->allSatellites->setEnabled(browsable);
    m->previousSatellite->setEnabled(browsable && index > 1);
    m->nextSatellite->setEnabled(browsable && index < m_model.rows().size());
    m->solve->setEnabled(editable && task->processingEnabled);
    m->settings->setEnabled(editable);
    m->undo->setEnabled(editable && !m_undoStacks[m_taskId].empty());
    m->clear->setEnabled(editable && !task->observationSelections.empty());
    m->rangeStart->setEnabled(ready);
    m->rangeEnd->setEnabled(ready);
    for (QPushButton* button : {m->exclude, m->keep, m->restore})
        button->setEnabled(ready && m_model.hasUsableRange());
}

// ---- Reading

// A read that has failed isn't repeated while the key stays.
void GnssResidualPage::load()
{
    // The caches of a project that is being opened haven't been checked yet.
    const QString key = state().isOpening() ? QString() : LoadKey(currentTask());
    if (!key.isEmpty() && key == m_loadedKey)
        return;
    dropRead();
    m_loadedKey.clear();
    m_model.setSeries({});
    if (key.isEmpty() || m_job.isRunning())
        return;

    m_loadedKey = key;
    m_job.start(
        [reader = m_reader, copy = project(),
         id = ToUtf8StdString(m_taskId)](const JqShared::JobControl& control) {
            return ResidualSeries(reader(copy, id, control.canceled));
        },
        [this](ResidualSeries series) { onLoaded(std::move(series)); });
}

void GnssResidualPage::dropRead()
{
    if (m_job.isRunning()) {
        m_job.cancel();
        m_loadedKey.clear();
    }
}

void GnssResidualPage::onLoaded(ResidualSeries series)
{
    const BaselineTask* task = currentTask();
    if (task && m_loadedKey == LoadKey(task)) {
        for (QDateTimeEdit* edit : {m->rangeStart, m->rangeEnd}) {
            const QSignalBlocker blocker(edit);
            edit->setDateTimeRange(GpsToUtcDateTime(task->startGps),
                                   GpsToUtcDateTime(task->endGps));
        }
        m_model.setSeries(std::move(series));
    } else {
        m_loadedKey.clear();
    }
    m_model.setActivity(false, state().isLocked());
    markStale();
}

void GnssResidualPage::forgetProject()
{
    dropRead();
    m_loadedKey.clear();
    m_taskId.clear();
    m_undoStacks.clear();
    m_model.setSeries({});
}

// ---- Editing

// The rounded ends of a range may lie just outside the task's period.
void GnssResidualPage::editSatellite(const QString& satellite, const char* action, double start,
                                     double end)
{
    const BaselineTask* task = currentTask();
    if (!task || !m_model.isEditable())
        return;
    auto before = task->observationSelections;
    const auto inPeriod = [task](double gps) {
        return std::max(task->startGps, std::min(gps, task->endGps));
    };
    const std::string error =
        controller().EditSatellitePeriods(ToUtf8StdString(m_taskId), ToUtf8StdString(satellite),
                                          action, inPeriod(start), inPeriod(end));
    if (AcceptedOrWarn(this, "观测时段", error) && before != currentTask()->observationSelections) {
        m_undoStacks[m_taskId].push_back(std::move(before));
        state().refresh();
    }
}

void GnssResidualPage::editRange(const char* action)
{
    if (m_model.hasUsableRange())
        editSatellite(m_model.selectedSatellite(), action, m_model.rangeStart(),
                      m_model.rangeEnd());
}

void GnssResidualPage::toggleSatellite(const QString& satellite)
{
    editSatellite(satellite, m_model.isSatelliteUsed(satellite) ? "disable" : "enable", 0,
                  HUGE_VAL);
}

void GnssResidualPage::clearEdits()
{
    auto before = currentTask()->observationSelections;
    if (AcceptedOrWarn(this, "清除人工编辑",
                       controller().SetObservationSelections(ToUtf8StdString(m_taskId), {}))) {
        m_undoStacks[m_taskId].push_back(std::move(before));
        state().refresh();
    }
}

void GnssResidualPage::undo()
{
    const std::string error = controller().SetObservationSelections(ToUtf8StdString(m_taskId),
                                                                    m_undoStacks[m_taskId].back());
    if (AcceptedOrWarn(this, "撤销编辑", error)) {
        m_undoStacks[m_taskId].pop_back();
        state().refresh();
    }
}

void GnssResidualPage::showRangeMenu(const QPoint& position)
{
    if (!m_model.isEditable() || m_model.selectedSatellite().isEmpty())
        return;
    QMenu menu(this);
    for (QPushButton* button : {m->exclude, m->keep, m->restore})
        menu.addAction(button->icon(), button->text(), button, &QPushButton::click)
            ->setEnabled(button->isEnabled());
    menu.exec(position);
}

void GnssResidualPage::solve()
{
    selection().selectItem(QString(m_taskId), true);
    emit context().requests.processBaselines({.selectedOnly = true, .fromResidualPage = true});
}

} // namespace DuVazuVa
