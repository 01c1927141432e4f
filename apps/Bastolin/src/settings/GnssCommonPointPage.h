#pragma once

#include "gnss/GnssProjectController.h"
#include "settings/GnssCommonPointTable.h"

class QCheckBox;
class QLabel;
class QPushButton;

namespace DuVazuVa {

/// The coordinate dialog's tab "参数计算": fits four parameters and a height model to common
/// points. It changes no project; a fit lasts until a point or a setting changes.
class GnssCommonPointPage : public QWidget {
    Q_OBJECT
public:
    using Points = GnssCommonPointTable::Points;

    explicit GnssCommonPointPage(const JqWorkflow::GnssProjectController& controller);

    const Points& points() const { return m_table->points(); }
    void setPoints(Points points) { m_table->setPoints(std::move(points)); }

    /// The record holds this page's points, and the dialog's settings.
    void fit(const JqDomain::Gnss::Project& project);
    void dropFit();
    // Valid and ticked.
    bool usesPlaneFit() const;
    bool usesHeightFit() const;
    bool hasFit() const { return usesPlaneFit() || usesHeightFit(); }
    double largestHeightResidual() const;
    /// Puts in those of the two fits that are used.
    void takeFit(JqDomain::PlaneFitParameters& parameters) const;
    void applyFit(JqDomain::GaussProjectionSettings& system) const;
    void requestApply();
    void chooseBothFits();
    void setStatus(const QString& text);

signals:
    /// To be answered with `fit` and with `applyFit`.
    void fitRequested();
    void applyRequested();
    void pointsReplaced();
    void failed(const QString& message);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QLayout* makeButtonRow();
    void adoptControlPoints();
    void importPoints();
    void replacePoints(Points points, const QString& status);
    void showPlaneFit();
    void showHeightFit();
    /// False when the user would rather go back.
    bool settleHeights();
    void exportResiduals();

    const JqWorkflow::GnssProjectController& m_controller;
    GnssCommonPointTable* m_table;
    GnssDataTable* m_parameters;
    QPushButton* m_apply;
    QPushButton* m_export;
    QCheckBox* m_usePlane;
    QCheckBox* m_useHeight;
    QLabel* m_status;
    JqDomain::T47CalculationResult m_planeFit;
    JqDomain::T47CalculationResult m_heightFit;
};

} // namespace DuVazuVa
