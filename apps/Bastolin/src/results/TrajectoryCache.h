#pragma once

#include "window/GnssStateController.h"

namespace DuVazuVa {

/// The project's PPK trajectories on the target plane. They are read from disk again only when a
/// kinematic solution or the coordinate system has changed.
class TrajectoryCache {
public:
    using Trajectories = std::vector<JqDomain::Gnss::PpkTrajectory>;

    const Trajectories& trajectories() const { return m_trajectories; }
    /// Another number whenever they have been replaced.
    std::uint64_t generation() const { return m_generation; }

    void update(const JqWorkflow::GnssProjectController& controller);
    /// Takes those that were read for this project elsewhere.
    void adopt(const JqDomain::Gnss::Project& project, Trajectories trajectories);
    void clear();

private:
    struct Sources {
        std::vector<std::string> solutions;
        JqDomain::GaussProjectionSettings projection;
        JqDomain::EllipsoidParameters ellipsoid;

        static Sources of(const JqDomain::Gnss::Project& project);
        bool operator==(const Sources&) const = default;
    };

    void replace(Trajectories trajectories);

    Trajectories m_trajectories;
    std::optional<Sources> m_sources;
    std::uint64_t m_generation = 0;
};

} // namespace DuVazuVa
