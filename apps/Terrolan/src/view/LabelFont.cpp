#include "view/LabelFont.h"

#include <QFile>
#include <fontconfig/fontconfig.h>
#include <osgDB/Options>

#include <memory>
#include <string>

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

/// Text ends at its position's height, where it would touch the square that marks a point.
class RaisedText final : public osgText::Text {
    void computePositionsImplementation() override
    {
        osgText::Text::computePositionsImplementation();
        _offset.y() -= 6;
    }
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
    const osg::ref_ptr<osgText::Text> text = new RaisedText;
    text->setFont(LabelFont());
    text->setAxisAlignment(osgText::Text::SCREEN);
    text->setCharacterSizeMode(osgText::Text::SCREEN_COORDS);
    text->setCharacterSize(16);
    text->setAlignment(osgText::Text::CENTER_BOTTOM);
    text->setColor({1, 1, 0.92f, 1});
    // Else it can't be read on roofs and roads.
    text->setBackdropType(osgText::Text::OUTLINE);
    text->setBackdropColor({0.1f, 0.1f, 0.1f, 1});
    text->setText(utf8, osgText::String::ENCODING_UTF8);
    return text;
}

} // namespace Terrolan
