#pragma once

#include "editors/PropertyEditor.h"

class QBoxLayout;

namespace DuVazuVa {

/// The switches and the weighting write at once, the typed values with the button. A value whose
/// text is untouched keeps all its stored digits.
class ControlPointEditor : public PropertyEditor {
public:
    /// The error line and the button go into `below`, where they stay in view.
    ControlPointEditor(GnssContext& context, PropertyTree& tree, QBoxLayout& below,
                       const JqDomain::Gnss::ControlPoint& point);

    /// Renews residuals, state and estimated sigmas, and leaves what the user has typed.
    void showScreening();
    QString store() override;

private:
    using ControlPoint = JqDomain::Gnss::ControlPoint;
    using Request = void (GnssRequests::*)(const QString&, bool, bool);

    void addGeodeticGroup(const ControlPoint& point);
    void addTargetGroup(const ControlPoint& point);
    void addPrecisionGroup(const ControlPoint& point);
    void addDetailGroup(const ControlPoint& point);
    QWidget* addSwitch(Row* group, const QString& label, const QString& objectName, bool checked,
                       Request request, bool horizontal);

    /// Null when it has been removed, or nothing may be edited.
    const ControlPoint* editablePoint() const;
    std::size_t indexOf(const ControlPoint& stored) const;
    void setWeighting(bool automatic);
    // Each is false for invalid input.
    bool readCoordinate(ControlPoint& point) const;
    bool readTarget(ControlPoint& point) const;
    bool readManualSigmas(ControlPoint& point) const;

    QString m_name;
    JqDomain::Gnss::Triple m_geodetic;
    std::array<QString, 3> m_geodeticTexts;
    std::array<QLineEdit*, 3> m_geodeticEdits{};
    std::array<QLineEdit*, 3> m_targetEdits{};
    QLineEdit* m_sigmaH = nullptr;
    QLineEdit* m_sigmaV = nullptr;
    QLineEdit* m_precisionSource = nullptr;
    QLabel* m_error = nullptr;
};

} // namespace DuVazuVa
