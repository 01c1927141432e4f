#include "view/LabelFont.h"

#include <QFile>
#include <fontconfig/fontconfig.h>
#include <osgDB/Options>
#include <osgUtil/CullVisitor>

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>

namespace Terrolan {

namespace {

/// `face` chooses among the fonts of a collection file.
osg::ref_ptr<osgText::Font> ReadFont(const char* path, int face)
{
    if (!QFile::exists(QFile::decodeName(path)))
        return nullptr;
    const osg::ref_ptr options = new osgDB::Options("index=" + std::to_string(face));
    return osgText::readRefFontFile(path, options);
}

/// Fontconfig falls back to any font when none covers Chinese.
osg::ref_ptr<osgText::Font> ReadChineseSystemFont()
{
    using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;
    const Pattern wanted(FcNameParse(reinterpret_cast<const FcChar8*>(":lang=zh-cn")),
                         FcPatternDestroy);
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    FcResult result;
    const Pattern found(FcFontMatch(nullptr, wanted.get(), &result), FcPatternDestroy);

    FcChar8* path = nullptr;
    if (!found || FcPatternGetString(found.get(), FC_FILE, 0, &path) != FcResultMatch)
        return nullptr;
    int face = 0;
    FcPatternGetInteger(found.get(), FC_INDEX, 0, &face);
    return ReadFont(reinterpret_cast<const char*>(path), face);
}

osg::ref_ptr<osgText::Font> LoadFont()
{
    if (auto font = ReadFont("C:/Windows/Fonts/msyh.ttc", 0))
        return font;
    if (auto font = ReadChineseSystemFont())
        return font;
    return osgText::Font::getDefaultFont();
}

constexpr float TextHeight = 16; // in pixels, as all below
constexpr float Lift = 6;

/// Its letters are laid out when it is first drawn.
class Label final : public osgText::Text {
public:
    explicit Label(const std::string& utf8) : m_utf8(utf8) {}

    /// Roughly, from its position.
    osg::BoundingBox boxOnScreen() const
    {
        float width = 0;
        for (const unsigned char byte : m_utf8)
            if (byte < 0x80 || byte >= 0xC0) // a character's first
                width += byte < 0x80 ? TextHeight / 2 : TextHeight;
        return {-width / 2, Lift, 0, width / 2, Lift + TextHeight, 0};
    }

    void layOut()
    {
        if (std::exchange(m_isLaidOut, true))
            return;
        setCullingActive(false); // `LabelCull` does that
        setFont(LabelFont());
        setAxisAlignment(SCREEN);
        setCharacterSizeMode(SCREEN_COORDS);
        setCharacterSize(TextHeight);
        setAlignment(CENTER_BOTTOM);
        setColor({1, 1, 0.92f, 1});
        // Else it can't be read on roofs and roads.
        setBackdropType(OUTLINE);
        setBackdropColor({0.1f, 0.1f, 0.1f, 1});
        setText(m_utf8, osgText::String::ENCODING_UTF8);
    }

private:
    /// Text ends at its position's height, where it would touch the square that marks a point.
    void computePositionsImplementation() override
    {
        osgText::Text::computePositionsImplementation();
        _offset.y() -= Lift;
    }

    std::string m_utf8;
    bool m_isLaidOut = false;
};

/// The part of the screen that labels have taken, and beyond its edges, so that no label comes or
/// goes when the view is only moved.
class TakenRoom {
public:
    /// False when another label is there.
    bool take(const osg::BoundingBox& box)
    {
        const auto overlaps = [&](const osg::BoundingBox& other) { return other.intersects(box); };
        std::vector<std::vector<osg::BoundingBox>*> cells;
        for (double x = std::floor(box.xMin() / Width); x <= box.xMax() / Width; ++x)
            for (double y = std::floor(box.yMin() / Height); y <= box.yMax() / Height; ++y)
                cells.push_back(&m_cells[std::int64_t(x) << 32 ^ std::int64_t(y)]);
        for (const auto* cell : cells)
            if (std::ranges::any_of(*cell, overlaps))
                return false;
        for (auto* cell : cells)
            cell->push_back(box);
        return true;
    }

private:
    static constexpr double Width = 64, Height = 32;
    std::unordered_map<std::int64_t, std::vector<osg::BoundingBox>> m_cells;
};

class LabelCull final : public osg::NodeCallback {
    void operator()(osg::Node* node, osg::NodeVisitor* visitor) override
    {
        osgUtil::CullVisitor& cull = *visitor->asCullVisitor();
        const osg::Matrixd toScreen = *cull.getMVPW();
        const osg::Viewport& port = *cull.getViewport();
        const osg::BoundingBox screen(port.x(), port.y(), 0, port.x() + port.width(),
                                      port.y() + port.height(), 0);
        osg::Group& labels = *node->asGroup();
        TakenRoom taken;
        for (unsigned i = labels.getNumChildren(); i-- > 0;) {
            auto& label = static_cast<Label&>(*labels.getChild(i));
            const osg::Vec4d at = osg::Vec4d(label.getPosition(), 1) * toScreen;
            const osg::Vec3 pixel(at.x() / at.w(), at.y() / at.w(), 0);
            if (!visitor->validNodeMask(label) || !(at.w() > 0) || !(pixel.length() < FarOff))
                continue;
            osg::BoundingBox box = label.boxOnScreen();
            box.set(box._min + pixel, box._max + pixel);
            if (taken.take(box) && box.intersects(screen)) {
                label.layOut();
                labels.getChild(i)->accept(*visitor);
            }
        }
    }

    static constexpr float FarOff = 100'000;
};

} // namespace

osgText::Font* LabelFont()
{
    // Never destroyed: at exit the plug-in that read it may have gone already.
    static const auto* font = new osg::ref_ptr<osgText::Font>(LoadFont());
    return font->get();
}

osg::ref_ptr<osgText::Text> MakeLabel(const std::string& utf8)
{
    return new Label(utf8);
}

void DrawLabelsWithRoom(osg::Group& labels)
{
    labels.setCullingActive(false); // it has no bound before its texts are laid out
    labels.setCullCallback(new LabelCull);
}

} // namespace Terrolan
