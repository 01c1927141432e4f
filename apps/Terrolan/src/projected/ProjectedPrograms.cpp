#include "projected/ProjectedPrograms.h"

#include "view/SceneState.h"
#include "view/ShaderProgram.h"

namespace Terrolan {

namespace {

const char* const PointVertexShader = R"(
#version 330
in vec4 osg_Vertex;
in vec4 osg_Color;
uniform mat4 osg_ModelViewProjectionMatrix;
uniform float uPointSize;
uniform bool uHasPerVertexColor;
out vec3 vColor;

void main()
{
    gl_Position = osg_ModelViewProjectionMatrix * osg_Vertex;
    gl_PointSize = max(1.0, uPointSize);
    vColor = uHasPerVertexColor ? osg_Color.rgb : vec3(1.0);
}
)";

const char* const PointFragmentShader = R"(
#version 330
in vec3 vColor;
out vec4 fragColor;

void main()
{
    fragColor = vec4(vColor, 1.0);
}
)";

const char* const SurfaceVertexShader = R"(
#version 330
in vec4 osg_Vertex;
in vec4 osg_Color;
in vec4 osg_MultiTexCoord0;
uniform mat4 osg_ModelViewProjectionMatrix;
out vec4 v_color;
out vec2 v_texCoord;
out vec2 v_place;

void main()
{
    gl_Position = osg_ModelViewProjectionMatrix * osg_Vertex;
    v_color = osg_Color;
    v_texCoord = osg_MultiTexCoord0.xy;
    v_place = osg_Vertex.xy;
}
)";

const char* const BareFragmentShader = R"(
#version 330
uniform vec4 uHole;
in vec4 v_color;
in vec2 v_place;
out vec4 fragColor;

void main()
{
    if (all(greaterThan(v_place, uHole.xy)) && all(lessThan(v_place, uHole.zw)))
        discard;
    fragColor = v_color;
}
)";

const char* const DrapeFragmentShader = R"(
#version 330
uniform sampler2D domTexture;
uniform vec4 uHole;
in vec4 v_color;
in vec2 v_texCoord;
in vec2 v_place;
out vec4 fragColor;

void main()
{
    if (all(greaterThan(v_place, uHole.xy)) && all(lessThan(v_place, uHole.zw)))
        discard;
    vec4 domColor = texture(domTexture, v_texCoord);
    fragColor = vec4(mix(v_color.rgb, domColor.rgb, domColor.a), v_color.a);
}
)";

} // namespace

osg::Program* PointCloudProgram()
{
    static const auto program = MakeProgram(PointVertexShader, PointFragmentShader);
    return program;
}

osg::Program* VertexColorProgram()
{
    static const auto program = MakeProgram(SurfaceVertexShader, BareFragmentShader);
    return program;
}

osg::Program* DomDrapeProgram()
{
    static const auto program = MakeProgram(SurfaceVertexShader, DrapeFragmentShader);
    return program;
}

void CutHole(osg::StateSet& state, const osg::Vec4& hole)
{
    state.getOrCreateUniform("uHole", osg::Uniform::FLOAT_VEC4)->set(hole);
}

void ApplyPointState(osg::StateSet& state, float size)
{
    state.setMode(GL_LIGHTING, osg::StateAttribute::OFF);
    state.setMode(GL_PROGRAM_POINT_SIZE, osg::StateAttribute::ON);
    state.setAttributeAndModes(PointCloudProgram());
    SetPointSizeUniform(state, size);
    SetHasPerVertexColor(state, true);
}

void SetPointSizeUniform(osg::StateSet& state, float size)
{
    SetFloatUniform(state, "uPointSize", size);
}

void SetHasPerVertexColor(osg::StateSet& state, bool colored)
{
    state.getOrCreateUniform("uHasPerVertexColor", osg::Uniform::BOOL)->set(colored);
}

} // namespace Terrolan
