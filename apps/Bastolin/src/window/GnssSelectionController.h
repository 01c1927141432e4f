#pragma once

#include "gnss/QualityCheckRecords.h"
#include "window/GnssPageId.h"

#include <QObject>
#include <QSet>
#include <QStringList>

#include <optional>

namespace DuVazuVa {

class GnssStateController;

/// Names a quality check across refreshes.
struct GnssCheckKey {
    JqDomain::Gnss::QualityCheckKind kind{};
    QString name;
    QStringList baselineIds;

    static GnssCheckKey of(const JqDomain::Gnss::QualityCheckItem& item);
    bool operator==(const GnssCheckKey&) const = default;
};

/// The view in which the user has made a selection of several items. It keeps that as it is.
enum class SelectionOrigin { Other, NetworkView, ControlTable, BaselineTable, ObservationTable };

/// The window's one selection: a point, a baseline, a check or an observation is current, and
/// several baselines, control points or observations may be selected with it. Views call the
/// `select…` functions and mirror `changed`. Those that take a view's list do nothing while the
/// state `isRefreshing`.
class GnssSelectionController : public QObject {
    Q_OBJECT
public:
    explicit GnssSelectionController(GnssStateController& state);

    /// A point's name or a baseline's id; empty while a check, an observation or nothing is
    /// current.
    const QString& key() const { return m_key; }
    bool isBaseline() const { return m_isBaseline; }
    bool isPoint() const { return !m_isBaseline && !m_key.isEmpty(); }
    const std::optional<GnssCheckKey>& check() const { return m_check; }
    /// In the state's `qualityChecks`; null when no check is current.
    const JqDomain::Gnss::QualityCheckItem* checkItem() const;
    /// Empty unless an observation is current.
    const QString& observationId() const { return m_observationId; }

    /// The selected baselines, imported ones too.
    const QStringList& baselineIds() const { return m_baselineIds; }
    /// Those of them that are tasks of the project, each once.
    QStringList selectedTaskIds() const;
    /// The key, if it names a task; else empty.
    QString currentTaskId() const;
    /// The task that was made current last, also when something else is by now.
    const QString& lastTaskId() const { return m_lastTaskId; }
    const QStringList& controlIds() const { return m_controlIds; }
    const QStringList& observationIds() const { return m_observationIds; }

    /// The page from which the current point was chosen. Set it before selecting.
    GnssPageId sourcePage() const { return m_sourcePage; }
    void setSourcePage(GnssPageId page) { m_sourcePage = page; }

    /// Views are marking what is selected, so their tables' signals don't come from the user.
    bool isBeingShown() const;
    /// What every view marks.
    QSet<QString> highlightedBaselines() const;
    QString highlightedPoint() const;

    /// With the origin NetworkView or BaselineTable `baselineIds` stay, with ControlTable
    /// `controlIds`; otherwise the key becomes the only one selected.
    void selectItem(const QString& key, bool isBaseline,
                    SelectionOrigin origin = SelectionOrigin::Other);
    /// The first becomes current. The list mustn't be empty.
    void selectBaselines(const QStringList& ids);
    /// Ignores a check that no longer exists.
    void selectQualityCheck(const GnssCheckKey& check);
    void clear();

    /// The baseline table's selected rows, and the one to edit (empty: the first).
    void selectBaselineRows(const QStringList& ids, const QString& currentId = {});
    /// The same of the control table.
    void selectControlRows(const QStringList& names, const QString& currentName = {});
    /// The picture's selected baselines, and its first selected item (empty: none).
    void selectInNetwork(const QStringList& baselineIds, const QString& firstKey,
                         bool firstIsBaseline);
    /// The observation table's selected rows, and the one to edit (empty: none).
    void selectObservations(const QStringList& ids, const QString& currentId);

signals:
    /// `rebuildEditors` is false while the user may be dragging over rows: then the editors follow
    /// from the event loop, once for all the rows on the way.
    void changed(DuVazuVa::SelectionOrigin origin, bool rebuildEditors);

private:
    void makeCurrent(const QString& key, bool isBaseline);
    void reset();
    void dropVanishedCheck();
    void onChoiceChanged();

    GnssStateController& m_state;
    QString m_key;
    bool m_isBaseline = false;
    std::optional<GnssCheckKey> m_check;
    bool m_checkVanished = false;
    QString m_observationId;
    QString m_lastTaskId;
    QStringList m_baselineIds;
    QStringList m_controlIds;
    QStringList m_observationIds;
    GnssPageId m_sourcePage = GnssPageId::Stations;
};

} // namespace DuVazuVa
