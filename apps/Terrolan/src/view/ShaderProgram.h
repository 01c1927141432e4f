#pragma once

#include <osg/Program>

namespace Terrolan {

/// Paints the `vColor` that the vertex shader hands on.
inline constexpr const char* VertexColorFragmentShader = R"(#version 330
in vec4 vColor;
out vec4 fragColor;
void main() {
  fragColor = vColor;
}
)";

/// From the GLSL sources of its two shaders.
inline osg::ref_ptr<osg::Program> MakeProgram(const char* vertex, const char* fragment)
{
    const osg::ref_ptr program = new osg::Program;
    program->addShader(new osg::Shader(osg::Shader::VERTEX, vertex));
    program->addShader(new osg::Shader(osg::Shader::FRAGMENT, fragment));
    return program;
}

} // namespace Terrolan
