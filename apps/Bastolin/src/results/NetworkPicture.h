#pragma once

#include "gnss/TrajectoryRecords.h"
#include "window/GnssStateController.h"

#include <QColor>
#include <QLineF>

namespace DuVazuVa {

/// How the scene lies on the target plane: x to the east, y to the south.
struct NetworkFrame {
    double originEast = 0;
    double originNorth = 0;
    double metresPerUnit = 0; // 0: nothing is drawn

    QPointF toScene(double north, double east) const
    {
        return QPointF(east - originEast, originNorth - north) / metresPerUnit;
    }
    bool operator==(const NetworkFrame&) const = default;
};

/// What the network page draws, without any widget.
struct NetworkPicture {
    struct Station {
        QString name;
        QPointF position;
        QColor color;
    };
    struct Line {
        QString id;
        QLineF line;
        QColor color;
        bool dashed = false;
        QString toolTip;
        bool alert = false; // drawn above the others
    };

    NetworkFrame frame;
    std::vector<Station> stations;
    std::vector<Line> lines;
    QString title;
    QString emptyText; // why nothing is drawn
    QString note;      // what else must be known to read the picture

    /// The same things in the same places, perhaps in other colours.
    bool hasLayoutOf(const NetworkPicture& other) const;
};

/// The longer side of stations and trajectories spans 800 units.
NetworkPicture MakeNetworkPicture(const GnssStateController& state,
                                  const std::vector<JqDomain::Gnss::PpkTrajectory>& trajectories);

} // namespace DuVazuVa
