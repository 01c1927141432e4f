#include "window/GnssRibbon.h"

#include "gnss/baselines/RtklibPrograms.h"
#include "ribbon/RibbonBuilder.h"
#include "window/GnssCommands.h"
#include "window/GnssIcons.h"
#include "window/GnssSelectionController.h"
#include "window/GnssStateController.h"

#include <QEvent>
#include <QMenu>
#include <QTimer>
#include <QToolButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

/// Keeps room on both sides of a ribbon button's text, whatever the font.
class GnssRibbonTextWidth : public QObject {
public:
    explicit GnssRibbonTextWidth(QToolButton* button) : QObject(button), m_button(button)
    {
        button->installEventFilter(this);
        apply();
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        const auto type = event->type();
        if (type == QEvent::ApplicationFontChange || type == QEvent::FontChange ||
            type == QEvent::StyleChange || type == QEvent::ActionChanged)
            QTimer::singleShot(0, this, &GnssRibbonTextWidth::apply);
        return false;
    }

private:
    void apply()
    {
        const QString text = m_button->text().remove('\n');
        const int width = m_button->fontMetrics().size(Qt::TextShowMnemonic, text).width();
        m_button->setMinimumWidth(width + (m_button->menu() ? 28 : 16));
    }

    QToolButton* m_button;
};

bool WorksWithoutProject(const GnssCommand& command)
{
    return command.need == CommandNeed::Always || command.need == CommandNeed::Idle;
}

bool IsPhotoCommand(const GnssCommand& command)
{
    using enum CommandNeed;
    return command.need == PhotoInputs || command.need == PhotoResults ||
           command.need == CurrentPhotoResults;
}

} // namespace

GnssRibbon::GnssRibbon(QxRibbon::RibbonWindow& window, GnssStateController& state,
                       GnssSelectionController& selection)
    : m_state(state), m_selection(selection)
{
    RoVuzizUi::RibbonBuilder builder(&window);
    for (const GnssCommand& command : GnssCommands()) {
        const RoVuzizUi::RibbonCommand row{.name = command.name,
                                           .text = command.text,
                                           .icon = GnssIcon(command.icon),
                                           .toolTip = command.toolTip};
        QAction* added = builder.add(command.page, command.group, {row}).first();
        new GnssRibbonTextWidth(builder.group(command.page, command.group)->buttonFor(added));
        connect(added, &QAction::triggered, this, [this, index = m_entries.size()] { run(index); });
        m_entries.push_back({&command, added, {}});
    }
    builder.page("大疆无人机")->setObjectName("gnssDjiDronePage");
    builder.group("GNSS", "导出")->setObjectName("gnssExportGroup");
    m_viewPage = builder.page("视图");

    action("gnssShowLog")->setCheckable(true);
    action("gnssOpenProject")->setShortcut(QKeySequence::Open);
    action("gnssSaveProject")->setShortcut(QKeySequence::Save);
    // So that the keys work while another page is in front.
    window.addActions({action("gnssOpenProject"), action("gnssSaveProject")});
    addApplicationMenu(window);

    connect(&state, &GnssStateController::refreshed, this, &GnssRibbon::updateEnabled);
    connect(&selection, &GnssSelectionController::changed, this, &GnssRibbon::updateEnabled);
}

void GnssRibbon::addApplicationMenu(QxRibbon::RibbonWindow& window)
{
    auto* menu = new QMenu(&window);
    menu->setObjectName("gnssApplicationMenu");
    for (const QString name :
         {"gnssNewProject", "gnssOpenProject", "gnssSaveProject", "", "gnssImportObservations",
          "gnssImportBaselines", "gnssImportControlPoints", "", "gnssProjectSettings"}) {
        if (name.isEmpty())
            menu->addSeparator();
        else
            menu->addAction(action(name));
    }
    window.ribbonBar()->setApplicationMenu(menu);
}

std::size_t GnssRibbon::indexOf(const QString& name) const
{
    for (std::size_t index = 0; index < m_entries.size(); ++index)
        if (name == m_entries[index].command->name)
            return index;
    throw std::logic_error("no ribbon command " + name.toStdString());
}

void GnssRibbon::bind(const QString& name, std::function<void()> run)
{
    m_entries[indexOf(name)].run = std::move(run);
}

void GnssRibbon::trigger(const QString& name)
{
    if (QAction* found = action(name); found->isEnabled())
        found->trigger();
}

QAction* GnssRibbon::action(const QString& name) const
{
    return m_entries[indexOf(name)].action;
}

QStringList GnssRibbon::unboundCommands() const
{
    QStringList names;
    for (const Entry& entry : m_entries)
        if (!entry.run)
            names << entry.command->name;
    return names;
}

void GnssRibbon::run(std::size_t index)
{
    const Entry& entry = m_entries[index];
    if (!m_state.hasProject() && !WorksWithoutProject(*entry.command))
        m_state.appendLog("请先创建或打开工程");
    else if (entry.run)
        entry.run();
}

void GnssRibbon::updateEnabled()
{
    for (const Entry& entry : m_entries) {
        const GnssCommand& command = *entry.command;
        const bool enabled = isAvailable(command);
        entry.action->setEnabled(enabled);
        if (IsPhotoCommand(command)) {
            const std::string problem =
                command.need == CommandNeed::PhotoInputs ? JqIO::Gnss::RtklibProblem() : "";
            entry.action->setToolTip(!problem.empty() ? ToQString(problem)
                                     : enabled        ? command.text
                                                      : command.toolTip);
            entry.action->setStatusTip(entry.action->toolTip());
        }
    }
}

bool GnssRibbon::isAvailable(const GnssCommand& command)
{
    using enum CommandNeed;
    using JqWorkflow::CoordinateExportKind;
    if (command.need == Always)
        return true;
    if (m_state.isLocked() || (!m_state.hasProject() && !WorksWithoutProject(command)))
        return false;

    const auto& controller = m_state.controller();
    switch (command.need) {
    case EnabledTask:
        return std::ranges::any_of(m_state.project().tasks, &BaselineTask::processingEnabled);
    case SelectedTask:
        return std::ranges::any_of(m_selection.baselineIds(), [this](const QString& id) {
            const BaselineTask* task = m_state.findTask(id);
            return task && task->processingEnabled;
        });
    case AnyResult:
        return !controller.ReportedResults().empty();
    case StationRows:
        return controller.HasExportableCoordinates(CoordinateExportKind::Stations);
    case PpkRows:
        return controller.HasExportableCoordinates(CoordinateExportKind::PpkPoints);
    case PhotoInputs:
        return photoFlags().trajectoryAvailable;
    case PhotoResults:
        return photoFlags().hasPhotoResults;
    case CurrentPhotoResults:
        return photoFlags().photoResultsCurrent;
    default:
        return true;
    }
}

const DronePhotoFlags& GnssRibbon::photoFlags()
{
    if (const auto version = m_state.dataVersion();
        std::exchange(m_photoFlagsVersion, version) != version)
        m_photoFlags = m_state.controller().DronePhotoState();
    return m_photoFlags;
}

} // namespace DuVazuVa
