#pragma once

#include "coordinates/CoordinateContext.h"
#include "coordinates/PointTable.h"

namespace RoVuzizUi {

/// The table of points known in both systems, and the calculation of parameters from it.
class ControlPointPage : public QWidget {
    Q_OBJECT
public:
    enum Column { Enabled = 0, Name = 1, Source = 2, Target = 5, Residuals = 8, ColumnCount = 11 };

    explicit ControlPointPage(const CoordinateContext& context, QWidget* parent = nullptr);

    PointTable& table() const { return *m_table; }
    bool hasNamedPoint() const;
    const QString& file() const { return m_file; }
    JobData jobData() const;
    JobData targetData() const;

    /// Takes the check boxes out of the first column, so that another mode can use it. They come
    /// back unticked.
    void setCheckBoxesShown(bool shown);
    void refreshHeaders();

    /// False when no point was taken over.
    bool importControlPointPairs();
    void calculateT47Parameters();
    /// Whether the table got other points after the panel got its set.
    bool isFitOutdated() const;
    /// The user wants the set for the present points, too.
    void keepFit();
    /// Another set brought its meridian, as if these points told none.
    void noteMeridianOfFile() { m_hasMeridianOfFile = true; }

private:
    struct Collected {
        std::vector<JqDomain::T47ControlPoint> points;
        std::vector<int> rows;
        QString error;
    };

    bool isChecked(int row) const;
    void setChecked(int firstRow, bool checked);
    void suggestMeridian();
    void showPairs(const JqDomain::TextRows& pairs);
    JqDomain::TextRows enabledPoints() const;
    Collected collectControlPoints() const;
    JqDomain::T47CalculationRequest makeRequest(const Collected& collected) const;
    std::optional<double> settlePlane(const std::vector<JqDomain::T47ControlPoint>& points);
    void noteFit(const std::vector<JqDomain::T47ControlPoint>& points);
    void restoreMeridian(const std::vector<JqDomain::T47ControlPoint>& points);
    void settleHeight(const std::vector<JqDomain::T47ControlPoint>& points);
    void checkResiduals(const std::vector<JqDomain::T47Residual>& residuals, double errorOfLastSet);
    void refuse(const QString& title, const QString& message);

    CoordinateContext m_context;
    PointTable* m_table;
    bool m_checkBoxesShown = true;
    QString m_file;                   ///< the points'
    bool m_hasNewPoints = false;      ///< they may still bring their meridian
    bool m_hasMeridianOfFile = true;  ///< the panel, rather than what the points told
    JqDomain::TextRows m_pointsOfSet; ///< the enabled ones that it is used for
};

} // namespace RoVuzizUi
