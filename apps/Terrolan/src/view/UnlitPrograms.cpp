#include "view/UnlitPrograms.h"

#include "view/ShaderProgram.h"

#include <QString>

#include <functional>
#include <map>
#include <mutex>
#include <set>

namespace Terrolan {

namespace {

constexpr char SingleTextureFragment[] = R"(#version 330
in vec2 v_texCoord;
uniform %1 baseTexture;
out vec4 fragColor;
void main() {
  fragColor = texture(baseTexture, v_texCoord);
}
)";

constexpr char TwoTextureFragment[] = R"(#version 330
in vec2 v_texCoord0;
in vec2 v_texCoord1;
uniform sampler2D baseTexture0;
uniform sampler2D baseTexture1;
out vec4 fragColor;
void main() {
  vec4 c0 = texture(baseTexture0, v_texCoord0);
  vec4 c1 = texture(baseTexture1, v_texCoord1);
  fragColor = c0 * c1;
}
)";

/// The keys are the endings of each texture's names.
QByteArray VertexShader(const std::map<QString, TexCoordSource>& sources)
{
    QString inputs, matrices, outputs, body;
    for (std::set<unsigned> declared; const auto& [ending, source] : sources) {
        const QString attribute = QString("osg_MultiTexCoord%1").arg(source.set);
        if (declared.insert(source.set).second)
            inputs += QString("in vec4 %1;\n").arg(attribute);
        if (source.hasMatrix)
            matrices += QString("uniform mat4 texMat%1;\n").arg(ending);
        outputs += QString("out vec2 v_texCoord%1;\n").arg(ending);
        body += QString(source.hasMatrix ? "  vec4 tc%1 = texMat%1 * vec4(%2.st, 0.0, 1.0);\n"
                                           "  v_texCoord%1 = tc%1.st;\n"
                                         : "  v_texCoord%1 = %2.st;\n")
                    .arg(ending, attribute);
    }
    return QString("#version 330\nin vec4 osg_Vertex;\n%1"
                   "uniform mat4 osg_ModelViewProjectionMatrix;\n%2%3"
                   "void main() {\n  gl_Position = osg_ModelViewProjectionMatrix * osg_Vertex;\n"
                   "%4}\n")
        .arg(inputs, matrices, outputs, body)
        .toUtf8();
}

/// Tiles are prepared on several threads.
template <class Key>
osg::Program* FindOrMake(const Key& key, const std::function<osg::ref_ptr<osg::Program>()>& make)
{
    static std::mutex mutex;
    static std::map<Key, osg::ref_ptr<osg::Program>> programs;
    const std::lock_guard lock(mutex);
    auto& program = programs[key];
    if (!program)
        program = make();
    return program;
}

} // namespace

osg::Program* GetSingleTextureUnlitProgram(TexCoordSource source, bool rectangle)
{
    return FindOrMake(std::pair(source, rectangle), [&] {
        return MakeProgram(
            VertexShader({{"", source}}),
            QString(SingleTextureFragment).arg(rectangle ? "sampler2DRect" : "sampler2D").toUtf8());
    });
}

osg::Program* GetTwoTextureUnlitProgram(TexCoordSource first, TexCoordSource second)
{
    return FindOrMake(std::pair(first, second), [&] {
        return MakeProgram(VertexShader({{"0", first}, {"1", second}}), TwoTextureFragment);
    });
}

} // namespace Terrolan
