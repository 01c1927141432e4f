#pragma once

#include "baselines/GnssResidualModel.h"
#include "window/GnssPage.h"

#include <memory>

namespace DuVazuVa {

/// The satellites and residuals of the task that was selected last, where satellites and periods
/// are taken out of its processing. Each edit goes into the project at once, and can be undone
/// while that project is open. One read runs at a time, and only for the shown page.
class GnssResidualPage : public GnssPage {
    Q_OBJECT
public:
    using Reader = std::function<decltype(JqService::GnssProcessingService::ReadResidualPlot)>;

    explicit GnssResidualPage(GnssContext& context);
    ~GnssResidualPage() override;

    const GnssResidualModel& model() const { return m_model; }
    /// A stand-in for the read, which may start the worker program.
    void setReader(Reader reader) { m_reader = std::move(reader); }

protected:
    void refresh() override;
    void showSelection(SelectionOrigin) override;

private:
    struct Widgets;

    void connectTaskControls();
    void connectSatelliteControls();
    void connectEditControls();
    const JqDomain::Gnss::BaselineTask* currentTask() const;

    void fillTaskList();
    void showTask();
    void fillSatelliteList();
    void showRange();
    void updateControls();

    void load();
    void dropRead();
    void onLoaded(ResidualSeries series);
    void forgetProject();

    void editSatellite(const QString& satellite, const char* action, double start, double end);
    void editRange(const char* action);
    void toggleSatellite(const QString& satellite);
    void clearEdits();
    void undo();
    void showRangeMenu(const QPoint& position);
    void solve();

    GnssResidualModel m_model;
    std::unique_ptr<Widgets> m;
    QStringList m_taskIds;
    QString m_taskId;
    QHash<QString, std::vector<GnssResidualModel::Selections>> m_undoStacks; // by task id
    Reader m_reader = JqService::GnssProcessingService::ReadResidualPlot;
    QString m_loadedKey; // of the read that was started last; empty: its result isn't wanted
    JqShared::BackgroundJob m_job;
};

} // namespace DuVazuVa
