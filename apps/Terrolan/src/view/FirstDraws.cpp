#include "view/FirstDraws.h"

#include <osgUtil/GLObjectsVisitor>

#include <algorithm>
#include <utility>

namespace Terrolan {

using Clock = std::chrono::steady_clock;

/// Keeps a node out of the picture until its textures and buffers have been sent. That is done
/// between frames: a texture that is sent while others are drawn costs several times as much.
class WaitForTurn final : public osg::NodeCallback {
public:
    void operator()(osg::Node* node, osg::NodeVisitor* visitor) override;

    void send(osg::Node& node, osgUtil::GLObjectsVisitor& sender)
    {
        node.accept(sender);
        m_isSent = true;
    }

    static inline FirstDraws* Current = nullptr; // whose frame is being drawn

private:
    bool m_isSent = false;
};

struct FirstDraws::Waiting {
    osg::ref_ptr<osg::Node> node;
    osg::ref_ptr<WaitForTurn> turn;
};

void WaitForTurn::operator()(osg::Node* node, osg::NodeVisitor* visitor)
{
    if (!m_isSent && Current && !Current->m_isEverythingAdmitted)
        return Current->m_waiting.push_back({node, this});
    m_isSent = true;
    traverse(node, visitor);
}

FirstDraws::FirstDraws() = default;
FirstDraws::~FirstDraws() = default;

void FirstDraws::beginFrame(osg::State& state)
{
    const Clock::time_point begin = Clock::now();
    // Each frame also draws all that is there already, which mustn't take most of the time.
    const Clock::duration allowed =
        std::max<Clock::duration>(std::chrono::milliseconds(50), m_drawingTime / 4);
    osgUtil::GLObjectsVisitor sender;
    sender.setState(&state);
    for (const auto& [node, turn] : std::exchange(m_waiting, {})) {
        if (Clock::now() - begin > allowed)
            break;
        turn->send(*node, sender);
    }
    WaitForTurn::Current = this;
    m_drawingSince = Clock::now();
}

bool FirstDraws::endFrame()
{
    WaitForTurn::Current = nullptr;
    m_isEverythingAdmitted = false;
    m_drawingTime = Clock::now() - m_drawingSince;
    return !m_waiting.empty();
}

void DrawInPortions(osg::Node& node)
{
    node.addCullCallback(new WaitForTurn);
}

} // namespace Terrolan
