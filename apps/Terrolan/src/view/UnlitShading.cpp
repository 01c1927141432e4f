#include "view/UnlitShading.h"

#include "view/SceneState.h"
#include "view/UnlitPrograms.h"

#include <osg/Geometry>
#include <osg/TexMat>
#include <osg/Texture2D>
#include <osg/TextureRectangle>
#include <osg/ValueObject>

#include <algorithm>
#include <optional>

namespace Terrolan {

namespace {

constexpr unsigned TextureUnitCount = 8;
const std::string AppliedMarker = "JqOsgbUnlitApplied";
const std::string MaintenanceMarker = "JqOsgbUnlitMaintenanceInstalled";

bool IsMarked(const osg::Object& object, const std::string& marker)
{
    bool marked = false;
    return object.getUserValue(marker, marked) && marked;
}

/// A texture that reaches a geometry.
struct UnlitTextureBinding {
    unsigned unit = 0;
    const osg::Texture* texture = nullptr;
    const osg::TexMat* texMat = nullptr;
    bool hasOwnCoordinates = false;

    bool isRectangle() const { return dynamic_cast<const osg::TextureRectangle*>(texture); }
    bool hasImage() const
    {
        return (isRectangle() || dynamic_cast<const osg::Texture2D*>(texture)) &&
               texture->getImage(0);
    }
    TexCoordSource source(unsigned borrowedSet) const
    {
        return {hasOwnCoordinates ? unit : borrowedSet, texMat != nullptr};
    }
    void addUniforms(osg::StateSet& state, const std::string& ending) const
    {
        state.addUniform(new osg::Uniform(("baseTexture" + ending).c_str(), int(unit)));
        if (texMat)
            state.addUniform(
                new osg::Uniform(("texMat" + ending).c_str(), osg::Matrixf(texMat->getMatrix())));
    }
};

std::optional<unsigned> FirstCoordinateSet(const osg::Geometry& geometry)
{
    for (unsigned set = 0; set < TextureUnitCount; ++set)
        if (geometry.getTexCoordArray(set))
            return set;
    return {};
}

class ApplyUnlitVisitor : public osg::NodeVisitor {
public:
    ApplyUnlitVisitor() : NodeVisitor(TRAVERSE_ALL_CHILDREN) {}

    void apply(osg::Geometry& geometry) override
    {
        if (IsMarked(geometry, AppliedMarker))
            return;
        const auto firstSet = FirstCoordinateSet(geometry);
        const auto textures = collect(geometry);
        if (!firstSet || textures.empty())
            return;

        UseBufferObjects(geometry);
        osg::StateSet& state = *geometry.getOrCreateStateSet();
        const UnlitTextureBinding& primary = textures[0];
        const TexCoordSource source = primary.source(*firstSet);
        osg::Program* program = nullptr;
        if (textures.size() > 1 && textures[1].hasImage()) {
            program = GetTwoTextureUnlitProgram(source, textures[1].source(source.set));
            primary.addUniforms(state, "0");
            textures[1].addUniforms(state, "1");
        } else {
            program = GetSingleTextureUnlitProgram(source, primary.isRectangle());
            primary.addUniforms(state, "");
        }
        state.setAttributeAndModes(program,
                                   osg::StateAttribute::ON | osg::StateAttribute::OVERRIDE);
        geometry.setUserValue(AppliedMarker, true);
    }

private:
    /// The fittest first: those with an image, among equals those with coordinates of their own.
    std::vector<UnlitTextureBinding> collect(const osg::Geometry& geometry) const
    {
        std::vector<UnlitTextureBinding> found;
        for (unsigned unit = 0; unit < TextureUnitCount; ++unit)
            if (const auto* texture = find<osg::Texture>(unit, osg::StateAttribute::TEXTURE))
                found.push_back({unit, texture,
                                 find<osg::TexMat>(unit, osg::StateAttribute::TEXMAT),
                                 geometry.getTexCoordArray(unit) != nullptr});
        std::ranges::stable_sort(found, std::greater(), [](const UnlitTextureBinding& binding) {
            return std::pair(binding.hasImage(), binding.hasOwnCoordinates);
        });
        return found;
    }

    /// From the visited geometry outwards.
    template <class Attribute>
    const Attribute* find(unsigned unit, osg::StateAttribute::Type type) const
    {
        for (auto node = getNodePath().rbegin(); node != getNodePath().rend(); ++node)
            if (const osg::StateSet* state = (*node)->getStateSet())
                if (auto* found =
                        dynamic_cast<const Attribute*>(state->getTextureAttribute(unit, type)))
                    return found;
        return nullptr;
    }
};

void ApplyUnlit(osg::Node& model)
{
    ApplyUnlitVisitor visitor;
    model.accept(visitor);
}

class MaintainUnlitShaderCallback : public osg::NodeCallback {
public:
    void operator()(osg::Node* node, osg::NodeVisitor* visitor) override
    {
        ApplyUnlit(*node);
        traverse(node, visitor);
    }
};

} // namespace

void InstallOsgbUnlitShading(osg::Node* model)
{
    if (!model)
        return;
    ApplyUnlit(*model);
    if (IsMarked(*model, MaintenanceMarker))
        return;
    const osg::ref_ptr callback = new MaintainUnlitShaderCallback;
    callback->setNestedCallback(model->getUpdateCallback());
    model->setUpdateCallback(callback);
    model->setUserValue(MaintenanceMarker, true);
}

} // namespace Terrolan
