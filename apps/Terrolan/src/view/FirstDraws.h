#pragma once

#include <osg/Node>

namespace Terrolan {

/// Spreads what a window draws for the first time over several frames. Its textures and buffers go
/// to the graphics then, and thousands at once would stop the window for seconds. For the window's
/// thread.
class FirstDraws {
public:
    /// While a frame is being culled: whether one more thing may join the picture. What is refused
    /// asks again in the next frame.
    static bool Admit();

    void beginFrame();
    /// True when something was refused, which calls for another frame.
    bool endFrame(double milliseconds);
    /// For a picture that must be complete.
    void admitAll();

private:
    int m_allowed = 16;
    int m_left = 0;
    int m_refused = 0;
};

/// Lets the node's first drawing wait for its turn.
void DrawInPortions(osg::Node& node);

} // namespace Terrolan
