#include "window/GnssStateController.h"

#include "FindRecord.h"
#include "window/WarningBox.h"

#include <QFileInfo>
#include <QTimer>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

constexpr int StatusMessageMs = 10000;

QString AsOneLine(QString message)
{
    return message.replace('\n', ' ').replace('\r', ' ');
}

/// Of two records with one id the first is found.
template <class Record>
QHash<QString, std::size_t> IndexById(const std::vector<Record>& records)
{
    QHash<QString, std::size_t> index;
    index.reserve(qsizetype(records.size()));
    for (std::size_t i = records.size(); i-- > 0;)
        index.insert(ToQString(records[i].id), i);
    return index;
}

template <class Record>
const Record* LookUp(const std::vector<Record>& records, const QHash<QString, std::size_t>& index,
                     const QString& id)
{
    const std::size_t position = index.value(id, records.size());
    return position < records.size() ? &records[position] : nullptr;
}

} // namespace

QString ProjectFolder(const Project& project)
{
    return QFileInfo(ToQString(project.projectFilePath)).absolutePath();
}

GnssStateController::GnssStateController(QWidget* window) : m_window(window) {}

bool GnssStateController::isModified() const
{
    return hasProject() && !m_opening && m_controller.HasUnsavedChanges();
}

QScopedValueRollback<bool> GnssStateController::refreshingScope()
{
    return QScopedValueRollback(m_refreshing, true);
}

bool GnssStateController::settleEdits()
{
    emit settlingEdits();
    return !m_settleEdits || m_settleEdits();
}

void GnssStateController::refresh(Editors editors)
{
    if (m_refreshing)
        refreshLater();
    else if (!m_opening)
        refreshNow(editors);
}

void GnssStateController::refreshLater()
{
    if (std::exchange(m_refreshQueued, true))
        return;
    QTimer::singleShot(0, this, [this] {
        m_refreshQueued = false;
        refresh();
    });
}

void GnssStateController::refreshNow(Editors editors)
{
    ++m_refreshCount;
    emit aboutToRefresh();
    {
        const auto refreshing = refreshingScope();
        emit refreshed(editors);
    }
    emit refreshFinished();
}

std::uint64_t GnssStateController::dataVersion() const
{
    std::uint64_t present =
        m_controller.HasCurrentSevenParameters() * 2 + bool(m_controller.CurrentPlaneResult());
    for (int mode = 0; mode < 4; ++mode)
        present = present * 2 + m_controller.HasCurrentResult(AdjustmentMode(mode));
    const std::array data{m_controller.Revision(), m_controller.LatestResultStamp(), present};
    if (std::exchange(m_seenData, data) != data)
        ++m_dataVersion;
    return m_dataVersion;
}

void GnssStateController::setBusy(bool busy)
{
    m_busy = busy;
    if (!busy)
        ++m_dataVersion; // the job's result may replace one that was current too
}

void GnssStateController::setProjectPath(const QString& path)
{
    m_projectPath = path;
    ++m_dataVersion;
}

void GnssStateController::noteProjectReplaced()
{
    ++m_dataVersion;
    emit projectReplaced();
}

void GnssStateController::updateIndexes() const
{
    if (const auto version = dataVersion(); std::exchange(m_indexedVersion, version) != version) {
        m_taskIndex = IndexById(project().tasks);
        m_importedIndex = IndexById(project().importedBaselines);
    }
}

const BaselineTask* GnssStateController::findTask(const QString& id) const
{
    updateIndexes();
    return LookUp(project().tasks, m_taskIndex, id);
}

const Baseline* GnssStateController::findBaseline(const QString& id) const
{
    if (const BaselineTask* task = findTask(id))
        return IsInNetwork(*task) ? &task->result : nullptr;
    return LookUp(project().importedBaselines, m_importedIndex, id);
}

const ControlPoint* GnssStateController::findControl(const QString& name) const
{
    const auto& controls = project().controls;
    return JqShared::FindRecord(controls, &ControlPoint::id, ToUtf8StdString(name));
}

template <class Choice>
void GnssStateController::choose(Choice& choice, Choice value)
{
    if (std::exchange(choice, value) == value)
        return;
    refresh(KeepEditors);
    emit choiceChanged();
}

void GnssStateController::setResultMode(ResultView view, AdjustmentMode mode)
{
    choose(m_resultModes[int(view)], mode);
}

void GnssStateController::setPointMode(PointMode mode)
{
    choose(m_pointMode, mode);
}

void GnssStateController::setComparisonIndex(int index)
{
    choose(m_comparisonIndex, index);
}

void GnssStateController::showNewResult(AdjustmentMode mode)
{
    m_resultModes.fill(mode);
    m_pointMode = mode == AdjustmentMode::Free             ? PointMode::Free
                  : mode == AdjustmentMode::TwoDimensional ? PointMode::TwoDimensional
                                                           : PointMode::Constrained;
}

const AdjustmentResult* GnssStateController::currentResult(AdjustmentMode mode) const
{
    return m_controller.HasCurrentResult(mode) ? &m_controller.Result(mode) : nullptr;
}

const AdjustmentResult* GnssStateController::currentResult(ResultView view) const
{
    return currentResult(resultMode(view));
}

const AdjustmentResult* GnssStateController::currentResult(PointMode mode) const
{
    if (mode == PointMode::Constrained)
        return m_controller.CurrentConstrainedResult();
    return currentResult(mode == PointMode::Free ? AdjustmentMode::Free
                                                 : AdjustmentMode::TwoDimensional);
}

const QualityCheckSet& GnssStateController::qualityChecks() const
{
    return m_controller.QualityChecks(resultMode(ResultView::Precision));
}

void GnssStateController::appendLog(const QString& message)
{
    appendWindowLog(message);
    emit statusMessage(AsOneLine(message), StatusMessageMs);
}

void GnssStateController::appendWindowLog(const QString& message)
{
    appendWindowLog(QStringList{message});
}

void GnssStateController::appendWindowLog(const QStringList& lines)
{
    QStringList cleaned;
    for (const QString& line : lines)
        cleaned << AsOneLine(line);
    emit logged(cleaned);
}

void GnssStateController::showError(const QString& message)
{
    appendLog(message);
    ShowWarning(m_window, "GNSS数据处理", message);
}

bool GnssStateController::finishEdit(const std::string& error)
{
    const QString message = ToQString(error); // `error` may be the controller's own text
    refresh();
    if (!message.isEmpty())
        showError(message);
    return message.isEmpty();
}

} // namespace DuVazuVa
