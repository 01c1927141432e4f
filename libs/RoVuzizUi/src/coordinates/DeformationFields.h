#pragma once

#include "coordinates/CoordinateContext.h"
#include "coordinates/DeformationCalculator.h"
#include "forms/KeptValues.h"

class QCheckBox;
class QLineEdit;

namespace RoVuzizUi {

class PointTable;

/// The fields for the plane that a table's lengths are judged on, and for what is taken back from a
/// site's system first. The window places the widgets, which makes them its own.
class DeformationFields : public QObject {
    Q_OBJECT
public:
    /// The rows are of the panel's source kind, unless all are plane.
    DeformationFields(const CoordinateContext& context, bool onlyPlaneRows, QObject* parent);

    QLineEdit* centralMeridian() const { return m_centralMeridian; }
    QLineEdit* projectionHeight() const { return m_projectionHeight; }
    QCheckBox* reversePoint() const { return m_reversePoint; }
    QCheckBox* reverseHeight() const { return m_reverseHeight; }

    /// Whoever sets these knows them of the data that are shown.
    void setCentralMeridian(const QString& text);
    void setProjectionHeight(const QString& text);

    /// These points came, and lie on the panel's plane if they are plane.
    void showData(const JobData& present);
    /// What is taken over for them, for the log.
    void nameTakenOver();

    /// Plane rows lie on the panel's plane. An unset meridian is the panel's.
    JqDomain::DeformationSettings settings() const;

signals:
    /// The settings, by the fields or by the panel.
    void changed();

private:
    void noteChange();
    /// The panel's values are marked as far as they judge these points.
    void showPanelsData();

    CoordinateContext m_context;
    bool m_onlyPlaneRows;
    QLineEdit* m_centralMeridian;
    QLineEdit* m_projectionHeight;
    KeptValues m_kept;
    KeptValue *m_keptMeridian, *m_keptHeight;
    QCheckBox* m_reversePoint;
    QCheckBox* m_reverseHeight;
    JqDomain::DeformationSettings m_known;
};

/// The background of a deformation beyond the limit.
inline constexpr QColor OverLimitColor{255, 200, 200};

/// Fills three columns with Δ₁, Δ₂ and Δ, and marks a Δ beyond the limit.
void ShowDeformation(PointTable& table, int row, int firstColumn,
                     const JqAlgorithm::DeformationCalculator::Terms& terms);

} // namespace RoVuzizUi
