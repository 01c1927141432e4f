#pragma once

#include <osg/Program>
#include <osg/StateSet>

// The GLSL programs of the projected views; each exists once in the process.
namespace Terrolan {

/// Points and lines: "uPointSize" pixels, white unless "uHasPerVertexColor".
osg::Program* PointCloudProgram();
/// A surface in its vertex colours.
osg::Program* VertexColorProgram();
/// The texture of unit 0, and the vertex colours where that is transparent.
osg::Program* DomDrapeProgram();

/// The two surface programs leave out what lies between these vertex coordinates: least x and y,
/// then greatest. All zero cuts nothing.
void CutHole(osg::StateSet& state, const osg::Vec4& hole);

/// All that it takes to draw coloured points with `PointCloudProgram`.
void ApplyPointState(osg::StateSet& state, float size);
void SetPointSizeUniform(osg::StateSet& state, float size);
void SetHasPerVertexColor(osg::StateSet& state, bool colored);

} // namespace Terrolan
