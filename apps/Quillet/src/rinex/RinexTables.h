#pragma once

#include "rinex/RinexRecords.h"

#include <QTableWidget>

namespace Quillet {

class ControlPointTable : public QTableWidget {
public:
    ControlPointTable();

    void setPoints(std::vector<JqDomain::RinexControlPoint> points);

    /// The first point of this name, whatever its letter case and the blanks around it; or null.
    const JqDomain::RinexControlPoint* findControlPoint(const QString& name) const;

    /// Selects that point, or nothing.
    void showPoint(const QString& name);

private:
    std::vector<JqDomain::RinexControlPoint> m_points;
};

/// The user ticks rows and may correct their point name and antenna height.
class ObservationTable : public QTableWidget {
public:
    ObservationTable();

    /// A file is listed once.
    void appendObservations(const std::vector<JqDomain::RinexObservationInfo>& observations);
    void removeCurrentObservation();
    void clearObservations() { setRowCount(0); }

    /// Whether a point name or height is no longer the file's.
    bool hasCorrections() const;

    bool isChecked(int row) const;
    QString markerName(int row) const;
    std::string antennaHeight(int row) const;
    std::string path(int row) const;
};

} // namespace Quillet
