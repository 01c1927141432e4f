#include "window/GnssSelectionController.h"

#include "window/GnssStateController.h"

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

const QualityCheckItem* FindCheck(const QualityCheckSet& checks, const GnssCheckKey& key)
{
    const auto found = std::ranges::find(checks.items, key, &GnssCheckKey::of);
    return found == checks.items.end() ? nullptr : &*found;
}

} // namespace

GnssCheckKey GnssCheckKey::of(const QualityCheckItem& item)
{
    GnssCheckKey key{item.kind, ToQString(item.name)};
    for (const std::string& id : item.baselineIds)
        key.baselineIds << ToQString(id);
    return key;
}

GnssSelectionController::GnssSelectionController(GnssStateController& state) : m_state(state)
{
    connect(&state, &GnssStateController::projectReplaced, this, [this] {
        reset();
        m_lastTaskId.clear();
    });
    connect(&state, &GnssStateController::aboutToRefresh, this,
            &GnssSelectionController::dropVanishedCheck);
    connect(&state, &GnssStateController::refreshFinished, this, [this] {
        if (std::exchange(m_checkVanished, false))
            emit changed(SelectionOrigin::Other, true);
    });
    connect(&state, &GnssStateController::choiceChanged, this,
            &GnssSelectionController::onChoiceChanged);
}

const QualityCheckItem* GnssSelectionController::checkItem() const
{
    return m_check ? FindCheck(m_state.qualityChecks(), *m_check) : nullptr;
}

QStringList GnssSelectionController::selectedTaskIds() const
{
    QStringList ids;
    for (const QString& id : m_baselineIds)
        if (m_state.findTask(id))
            ids << id;
    ids.removeDuplicates();
    return ids;
}

QString GnssSelectionController::currentTaskId() const
{
    return m_isBaseline && m_state.findTask(m_key) ? m_key : QString();
}

bool GnssSelectionController::isBeingShown() const
{
    return m_state.isRefreshing();
}

QSet<QString> GnssSelectionController::highlightedBaselines() const
{
    if (!m_check && !m_isBaseline)
        return {};
    const QStringList& ids = m_check ? m_check->baselineIds : m_baselineIds;
    return {ids.begin(), ids.end()};
}

QString GnssSelectionController::highlightedPoint() const
{
    if (m_check)
        return m_check->kind == QualityCheckKind::PointPrecision ? m_check->name : QString();
    return m_isBaseline ? QString() : m_key;
}

void GnssSelectionController::selectItem(const QString& key, bool isBaseline,
                                         SelectionOrigin origin)
{
    makeCurrent(key, isBaseline);
    if (origin != SelectionOrigin::NetworkView && origin != SelectionOrigin::BaselineTable)
        m_baselineIds = isBaseline ? QStringList{m_key} : QStringList();
    if (origin != SelectionOrigin::ControlTable)
        m_controlIds = isBaseline ? QStringList() : QStringList{m_key};
    emit changed(origin, true);
}

void GnssSelectionController::selectBaselines(const QStringList& ids)
{
    m_baselineIds = ids;
    m_controlIds.clear();
    makeCurrent(m_baselineIds.first(), true);
    emit changed(SelectionOrigin::Other, true);
}

void GnssSelectionController::selectQualityCheck(const GnssCheckKey& check)
{
    if (!FindCheck(m_state.qualityChecks(), check))
        return;
    GnssCheckKey chosen = check; // may be this object's own
    reset();
    if (chosen.kind == QualityCheckKind::PointPrecision)
        m_controlIds = {chosen.name};
    m_check = std::move(chosen);
    emit changed(SelectionOrigin::Other, true);
}

void GnssSelectionController::clear()
{
    reset();
    emit changed(SelectionOrigin::Other, true);
}

void GnssSelectionController::selectBaselineRows(const QStringList& ids, const QString& currentId)
{
    const bool same = m_isBaseline && m_key == currentId && m_baselineIds == ids;
    if (isBeingShown() || same)
        return;
    m_baselineIds = ids;
    if (!ids.isEmpty())
        makeCurrent(currentId.isEmpty() ? ids.first() : currentId, true);
    else if (m_isBaseline || m_check)
        makeCurrent({}, false);
    emit changed(SelectionOrigin::BaselineTable, false);
}

void GnssSelectionController::selectControlRows(const QStringList& names,
                                                const QString& currentName)
{
    const bool same = isPoint() && m_key == currentName && m_controlIds == names;
    if (isBeingShown() || same)
        return;
    m_controlIds = names;
    if (!names.isEmpty())
        makeCurrent(currentName.isEmpty() ? names.first() : currentName, false);
    else if (isPoint() || m_check)
        makeCurrent({}, false);
    emit changed(SelectionOrigin::ControlTable, false);
}

void GnssSelectionController::selectInNetwork(const QStringList& baselineIds,
                                              const QString& firstKey, bool firstIsBaseline)
{
    if (m_state.isRefreshing())
        return;
    m_baselineIds = baselineIds;
    if (firstKey.isEmpty())
        emit changed(SelectionOrigin::NetworkView, false);
    else
        selectItem(firstKey, firstIsBaseline, SelectionOrigin::NetworkView);
}

void GnssSelectionController::selectObservations(const QStringList& ids, const QString& currentId)
{
    if (m_state.isRefreshing())
        return;
    const QString current = currentId;
    m_observationIds = ids;
    m_key.clear();
    m_isBaseline = false;
    m_check.reset();
    m_observationId = current;
    emit changed(SelectionOrigin::ObservationTable, true);
}

void GnssSelectionController::makeCurrent(const QString& key, bool isBaseline)
{
    m_key = key;
    m_isBaseline = isBaseline;
    m_check.reset();
    m_observationId.clear();
    m_observationIds.clear();
    if (const QString task = currentTaskId(); !task.isEmpty())
        m_lastTaskId = task;
}

void GnssSelectionController::reset()
{
    makeCurrent({}, false);
    m_baselineIds.clear();
    m_controlIds.clear();
}

void GnssSelectionController::dropVanishedCheck()
{
    if (m_check && !checkItem()) {
        m_check.reset();
        m_checkVanished = true;
    }
}

// The editors of a check and of a station show values of the chosen result. That of a control
// point doesn't, and keeps what has been typed.
void GnssSelectionController::onChoiceChanged()
{
    if (m_check || (isPoint() && !m_state.findControl(m_key)))
        emit changed(SelectionOrigin::Other, true);
}

} // namespace DuVazuVa
