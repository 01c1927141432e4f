#pragma once

#include <osg/Program>

// Programs that show texture colours as they are. Each is made once and shared by all models;
// any thread may ask. They need aliased vertex attributes and the built-in matrix uniforms.
namespace Terrolan {

/// Where a texture's coordinates come from.
struct TexCoordSource {
    unsigned set = 0;
    bool hasMatrix = false;

    auto operator<=>(const TexCoordSource&) const = default;
};

/// Uniforms: "baseTexture" and, with a matrix, "texMat".
osg::Program* GetSingleTextureUnlitProgram(TexCoordSource source, bool rectangle);

/// The product of two 2D textures. The uniforms' names end in 0 and 1.
osg::Program* GetTwoTextureUnlitProgram(TexCoordSource first, TexCoordSource second);

} // namespace Terrolan
