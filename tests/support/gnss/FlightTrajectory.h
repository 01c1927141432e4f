#pragma once

#include "drone/SimulatedCard.h"
#include "gnss/LocalFrame.h"

namespace JqTest {

/// A flight's trajectory as the solver writes it; `shift` moves all of it.
inline QByteArray TrajectoryFileOf(const SimulatedCard::Flight& flight,
                                   const JqDomain::Gnss::Triple& shift = {})
{
    using JqAlgorithm::Gnss::operator+;
    QByteArray text;
    for (const auto& [second, latitude, longitude] : flight.trajectory()) {
        const auto [x, y, z] =
            JqAlgorithm::Gnss::ToGeocentric({latitude, longitude, second}, {}) + shift;
        text += "2024/04/28 " + QTime(0, 0).addSecs(int(second)).toString("HH:mm:ss").toUtf8() +
                QString::asprintf(".000 %.4f %.4f %.4f 1 12\n", x, y, z).toUtf8();
    }
    return text;
}

} // namespace JqTest
