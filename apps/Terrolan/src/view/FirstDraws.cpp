#include "view/FirstDraws.h"

#include <algorithm>
#include <climits>

namespace Terrolan {

namespace {

FirstDraws* Current = nullptr;

class WaitForTurn final : public osg::NodeCallback {
public:
    void operator()(osg::Node* node, osg::NodeVisitor* visitor) override
    {
        m_isDrawn = m_isDrawn || FirstDraws::Admit();
        if (m_isDrawn)
            traverse(node, visitor);
    }

private:
    bool m_isDrawn = false;
};

} // namespace

bool FirstDraws::Admit()
{
    if (!Current || Current->m_left-- > 0)
        return true;
    ++Current->m_refused;
    return false;
}

void FirstDraws::beginFrame()
{
    Current = this;
    m_left = m_allowed;
    m_refused = 0;
}

bool FirstDraws::endFrame(double milliseconds)
{
    constexpr int few = 16;
    constexpr int frames = 20; // each also draws all that is there already
    constexpr double quick = 100;
    Current = nullptr;
    const int next = milliseconds < quick ? 2 * m_allowed : m_allowed;
    m_allowed = m_refused > 0 ? std::max(next, m_refused / frames) : few;
    return m_refused > 0;
}

void FirstDraws::admitAll()
{
    m_allowed = INT_MAX / 2; // may be doubled
}

void DrawInPortions(osg::Node& node)
{
    node.addCullCallback(new WaitForTurn);
}

} // namespace Terrolan
