#pragma once

#include "rinex/RinexRecords.h"

#include <QTableWidget>

namespace Quillet {

class ControlPointTable : public QTableWidget {
public:
    ControlPointTable();

    void setPoints(std::vector<JqDomain::RinexControlPoint> points);

    const std::vector<JqDomain::RinexControlPoint>& points() const { return m_points; }

    /// Selects the first point of this name, or nothing.
    void showPoint(const QString& name);

private:
    std::vector<JqDomain::RinexControlPoint> m_points;
};

/// The user ticks rows and may correct their point name and antenna height. A row stands for an
/// original file, and shows its copy once there is one.
class ObservationTable : public QTableWidget {
public:
    ObservationTable();

    /// A file is listed once.
    void appendObservations(const std::vector<JqDomain::RinexObservationInfo>& observations);
    /// True when the row's name or height was corrected for it.
    bool showCopy(const std::string& originalPath, const JqDomain::RinexObservationInfo& copy);
    void removeCurrentObservation();
    void clearObservations() { setRowCount(0); }

    /// Whether a point name or height is no longer the file's, and no copy was made with it.
    bool hasCorrections() const;

    bool isChecked(int row) const;
    QString markerName(int row) const;
    std::string antennaHeight(int row) const;
    std::string path(int row) const;
    JqDomain::RinexObservationInfo original(int row) const;

private:
    bool isCorrected(int row) const;
};

} // namespace Quillet
