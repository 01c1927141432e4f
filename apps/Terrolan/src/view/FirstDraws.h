#pragma once

#include <osg/Node>
#include <osg/State>

#include <chrono>
#include <vector>

namespace Terrolan {

class WaitForTurn;

/// Spreads what a window draws for the first time over several frames. Its textures and buffers go
/// to the graphics then, and thousands at once would stop the window for seconds. For the window's
/// thread.
class FirstDraws {
public:
    FirstDraws();
    ~FirstDraws();

    /// With the context current. Sends a portion of what has waited in the last frame.
    void beginFrame(osg::State& state);
    /// True when something waits for the next frame.
    bool endFrame();
    /// For one picture that must be complete.
    void admitAll() { m_isEverythingAdmitted = true; }

private:
    friend WaitForTurn;
    struct Waiting;

    std::vector<Waiting> m_waiting;
    bool m_isEverythingAdmitted = false;
    std::chrono::steady_clock::time_point m_drawingSince;
    std::chrono::steady_clock::duration m_drawingTime{};
};

/// Lets the node's first drawing wait for its turn.
void DrawInPortions(osg::Node& node);

} // namespace Terrolan
