#include "editors/GnssPropertyPanel.h"

#include "FindRecord.h"
#include "editors/BaselineEditor.h"
#include "editors/BaselineTaskEditor.h"
#include "editors/CheckEditor.h"
#include "editors/ObservationBatchEditor.h"
#include "editors/ObservationEditor.h"
#include "editors/ObservationFields.h"
#include "editors/PpkBaseGroup.h"
#include "editors/ResultPointGroup.h"
#include "editors/StationEditor.h"
#include "forms/Layouts.h"
#include "gnss/baselines/BaselineTasks.h"

#include <QApplication>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

QLabel* MakeTitleLabel(const QString& title)
{
    auto* label = new QLabel(title);
    label->setObjectName("gnssPropertyTitle");
    label->setTextFormat(Qt::PlainText);
    label->setToolTip(title);
    label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    label->setStyleSheet(
        "font-size:13px;font-weight:600;color:#163a63;padding:6px;background:#edf3fa");
    return label;
}

} // namespace

GnssPropertyPanel::GnssPropertyPanel(GnssContext& context)
    : m_context(context), m_state(context.state), m_selection(context.selection)
{
    connect(&m_state, &GnssStateController::refreshed, this,
            [this](GnssStateController::Editors editors) {
                if (editors == GnssStateController::RebuildEditors)
                    rebuild();
                else
                    showScreening();
            });
    connect(&m_state, &GnssStateController::screeningChanged, this,
            &GnssPropertyPanel::showScreening);
    connect(&m_selection, &GnssSelectionController::changed, this,
            [this](SelectionOrigin, bool rebuildEditors) {
                if (rebuildEditors)
                    rebuild();
                else
                    rebuildLater();
            });
    connect(&m_state, &GnssStateController::projectReplaced, this, &GnssPropertyPanel::forgetEdits);
    m_state.setEditSettler([this] { return settleEdits(Leaving::No); });
    m_rebuildTimer.setSingleShot(true);
    connect(&m_rebuildTimer, &QTimer::timeout, this, &GnssPropertyPanel::onRebuildDue);
    connect(&context.pages, &GnssPageHost::pageShown, this, &GnssPropertyPanel::onPageShown);
}

GnssPropertyPanel::~GnssPropertyPanel()
{
    m_state.setEditSettler({});
}

// Only what is shown for a point, or for nothing, depends on the tab.
void GnssPropertyPanel::onPageShown()
{
    if (!m_selection.isBaseline() && !m_selection.check() && m_selection.observationId().isEmpty())
        rebuild();
}

// What is being typed for a control point stays beside any tab, and everything beside the tabs that
// hide the area.
void GnssPropertyPanel::followPage()
{
    const bool typing = m_controlEditor && !m_controlEditor->edits().empty();
    if (!typing && !m_context.pages.propertyArea()->isHidden())
        m_page = m_context.pages.currentPageId();
}

// Clicks that wait for the old editors would change an object that is no longer marked.
void GnssPropertyPanel::rebuildLater()
{
    if (QWidget* shown = m_context.pages.propertyArea()->widget())
        shown->setAttribute(Qt::WA_TransparentForMouseEvents);
    m_rebuildTimer.start(0);
}

void GnssPropertyPanel::onRebuildDue()
{
    constexpr int PauseMs = 50;
    if (subject() != m_subject && !edits().empty()) {
        // No time for a question, which would also close the menu of the row just marked.
        if (QApplication::mouseButtons() || QApplication::activePopupWidget() || m_state.isLocked())
            return m_rebuildTimer.start(PauseMs);
        if (!settleEdits(Leaving::Yes))
            return returnToShown(); // the user has read why they can't be stored
    }
    rebuild();
}

void GnssPropertyPanel::returnToShown()
{
    const Shown shown = m_shown; // each step may rebuild
    m_context.pages.showPage(shown.page);
    if (shown.observationId.isEmpty())
        m_selection.selectItem(shown.key, shown.isBaseline);
    else
        m_selection.selectObservations(shown.observationIds, shown.observationId);
}

std::vector<PropertyEditor*> GnssPropertyPanel::editors() const
{
    std::vector<PropertyEditor*> found;
    if (m_tree)
        for (QObject* child : m_tree->children())
            if (auto* editor = dynamic_cast<PropertyEditor*>(child))
                found.push_back(editor);
    return found;
}

std::vector<PropertyEdit> GnssPropertyPanel::edits() const
{
    std::vector<PropertyEdit> all;
    for (const PropertyEditor* editor : editors())
        std::ranges::move(editor->edits(), std::back_inserter(all));
    return all;
}

bool GnssPropertyPanel::settleEdits(Leaving leaving)
{
    if (m_settling || m_state.isLocked() || edits().empty())
        return true;
    const QScopedValueRollback settling(m_settling, true);
    QMessageBox box(QMessageBox::Question, "尚未应用的修改",
                    m_shownName + "：属性区中有已输入、尚未应用的内容。", {}, &m_context.window);
    box.setTextFormat(Qt::PlainText);
    auto* apply = box.addButton("应用", QMessageBox::AcceptRole);
    auto* drop = box.addButton("放弃修改", QMessageBox::DestructiveRole);
    if (leaving == Leaving::No)
        box.addButton("取消", QMessageBox::RejectRole);
    box.setDefaultButton(apply);
    box.exec();
    if (box.clickedButton() == apply)
        return storeEdits();
    if (box.clickedButton() != drop)
        return false;
    forgetEdits();
    rebuild();
    return true;
}

bool GnssPropertyPanel::storeEdits()
{
    for (;;) { // each step may replace the editors
        const auto all = editors();
        const auto edited = std::ranges::find_if(
            all, [](const PropertyEditor* editor) { return !editor->edits().empty(); });
        if (edited == all.end())
            return true;
        if (const QString error = (*edited)->store(); !error.isEmpty()) {
            m_state.showError(m_shownName + "：" + error);
            return false;
        }
        if (!(*edited)->edits().empty()) // a job has begun while the question stood
            return false;
    }
}

void GnssPropertyPanel::forgetEdits()
{
    for (PropertyEditor* editor : editors())
        editor->forgetEdits();
}

void GnssPropertyPanel::showScreening()
{
    if (m_controlEditor)
        m_controlEditor->showScreening();
}

QString GnssPropertyPanel::title() const
{
    if (m_selection.check())
        return "检核属性";
    if (m_selection.key().isEmpty())
        return "属性";
    return (m_selection.isBaseline() ? "基线 " : "点位 ") + m_selection.key();
}

bool GnssPropertyPanel::showsStations() const
{
    return m_page == GnssPageId::Network || m_page == GnssPageId::Stations;
}

// A point as a station has other coordinates than the same point as a control point.
QString GnssPropertyPanel::subjectName() const
{
    if (const auto files = m_selection.observationIds().size(); files > 1)
        return QString("%1 个观测文件").arg(files);
    if (const ObservationFile* file = JqAlgorithm::Gnss::FindObservationFile(
            m_state.project(), ToUtf8StdString(m_selection.observationId())))
        return "观测文件 " + ToQString(file->name);
    return title() + (m_selection.isPoint() && showsStations() ? "（站点）" : "");
}

QString GnssPropertyPanel::subject() const
{
    return subjectName() + m_selection.observationId() + m_selection.observationIds().join(' ');
}

void GnssPropertyPanel::rebuild()
{
    followPage();
    const std::vector<PropertyEdit> typed = edits();
    const bool sameSubject = subject() == m_subject;
    if (!sameSubject && !typed.empty()) { // a question first, which can't stand inside a refresh
        if (!m_settling)
            rebuildLater();
        return;
    }
    m_rebuildTimer.stop();
    m_subject = subject();
    m_shownName = subjectName();
    m_shown = {m_context.pages.currentPageId(), m_selection.key(), m_selection.isBaseline(),
               m_selection.observationIds(), m_selection.observationId()};

    auto* tree = new PropertyTree;
    auto* layout = Padded(Column({MakeTitleLabel(title()), Grow(tree)}), 0, 2);
    QWidget* content = Panel(layout);
    m_controlEditor = nullptr;
    addEditors(*tree, *layout);
    for (const PropertyEdit& edit : typed)
        EnterAgain(*content, edit);

    const int scrolled = m_tree && sameSubject ? m_tree->verticalScrollBar()->value() : 0;
    takeOverView(*tree);
    const QWidget* shown = m_context.pages.propertyArea()->widget();
    const QWidget* focused = QApplication::focusWidget();
    const QString input = shown && shown->isAncestorOf(focused) ? focused->objectName() : "";
    m_context.pages.setPropertyWidget(content);
    if (QWidget* again = input.isEmpty() ? nullptr : content->findChild<QWidget*>(input))
        again->setFocus();
    if (scrolled > 0) {
        tree->doItemsLayout();
        tree->verticalScrollBar()->setValue(scrolled);
    }
}

void GnssPropertyPanel::takeOverView(PropertyTree& tree)
{
    if (m_tree) {
        tree.setColumnWidth(0, m_tree->columnWidth(0));
        for (int i = 0; i < m_tree->topLevelItemCount(); ++i) {
            const QTreeWidgetItem* group = m_tree->topLevelItem(i);
            m_expandedGroups[group->text(0)] = group->isExpanded();
        }
    }
    for (int i = 0; i < tree.topLevelItemCount(); ++i) {
        QTreeWidgetItem* group = tree.topLevelItem(i);
        group->setExpanded(m_expandedGroups.value(group->text(0), group->isExpanded()));
    }
    m_tree = &tree;
}

void GnssPropertyPanel::addEditors(PropertyTree& tree, QBoxLayout& layout)
{
    if (!m_selection.observationId().isEmpty())
        addObservationEditor(tree);
    else if (m_selection.isBaseline())
        addBaselineEditors(tree);
    else if (!m_selection.check())
        addPointEditors(tree, layout);
    else if (const QualityCheckItem* check = m_selection.checkItem())
        new CheckEditor(m_context, tree, *check);
}

void GnssPropertyPanel::addObservationEditor(PropertyTree& tree)
{
    const bool several = m_selection.observationIds().size() > 1;
    std::vector<const ObservationFile*> files;
    for (const QString& id :
         several ? m_selection.observationIds() : QStringList{m_selection.observationId()}) {
        files.push_back(
            JqAlgorithm::Gnss::FindObservationFile(m_state.project(), ToUtf8StdString(id)));
        if (!files.back())
            return;
    }
    if (several)
        new ObservationBatchEditor(m_context, tree, files, m_antennas.current());
    else
        new ObservationEditor(m_context, tree, *files.front(), m_antennas.current());
}

void GnssPropertyPanel::addBaselineEditors(PropertyTree& tree)
{
    if (const Baseline* baseline = m_state.findBaseline(m_selection.key())) {
        if (const auto version = m_state.dataVersion();
            std::exchange(m_geometryVersion, version) != version)
            m_geometry = m_state.controller().NetworkStations();
        const auto* geometry =
            JqShared::FindRecord(m_geometry, &BaselineGeometryRow::id, baseline->id);
        new BaselineEditor(m_context, tree, *baseline,
                           geometry ? *geometry : BaselineGeometryRow());
    }
    if (const BaselineTask* task = m_state.findTask(m_selection.key()))
        new BaselineTaskEditor(m_context, tree, *task);
}

void GnssPropertyPanel::addPointEditors(PropertyTree& tree, QBoxLayout& layout)
{
    if (m_selection.isPoint() && (showsStations() || m_page == GnssPageId::Controls))
        addPpkBaseOfStation(tree);

    const AdjustmentResult* result = resultOfPoints();
    if (showsStations())
        addStationEditor(tree);
    else if (const ControlPoint* control = m_state.findControl(m_selection.key()))
        m_controlEditor = new ControlPointEditor(m_context, tree, layout, *control);
    else if (!result || !AddResultPointGroup(tree, *result, m_selection.key()))
        tree.addValue(tree.addGroup("选择对象"), "提示",
                      "选择点位、基线或检核记录后，在此查看和编辑属性。");
}

void GnssPropertyPanel::addPpkBaseOfStation(PropertyTree& tree)
{
    const QString name = m_selection.key().trimmed();
    const auto& files = m_state.project().files;
    const auto file = std::ranges::find_if(files, [&](const ObservationFile& each) {
        return IsStaticObservation(each) && ToQString(each.station).trimmed() == name;
    });
    if (file != files.end())
        AddPpkBaseCoordinateGroup(tree, m_state.controller(), file->id);
}

void GnssPropertyPanel::addStationEditor(PropertyTree& tree)
{
    if (m_selection.isPoint()) {
        const auto& stations = m_state.controller().StationCoordinateRows();
        const auto station =
            std::ranges::find(stations, ToUtf8StdString(m_selection.key()), &CoordinateRow::name);
        if (station != stations.end()) {
            new StationEditor(m_context, tree, *station);
            return;
        }
    }
    tree.addValue(tree.addGroup("站点坐标"), "提示", "请选择具有大地坐标的站点");
}

const AdjustmentResult* GnssPropertyPanel::resultOfPoints() const
{
    if (m_selection.sourcePage() == GnssPageId::Points)
        return m_state.currentResult(m_state.pointMode());
    const AdjustmentResult* constrained = m_state.currentResult(PointMode::Constrained);
    return constrained ? constrained : m_state.currentResult(PointMode::Free);
}

} // namespace DuVazuVa
