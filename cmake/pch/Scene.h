// Precompiled for windows that draw with OpenSceneGraph. Add only what many of their files use.
#include "Widgets.h"

#include <QOpenGLWindow>
#include <osg/Geode>
#include <osg/Geometry>
#include <osg/MatrixTransform>
#include <osg/Program>
#include <osg/Texture2D>
#include <osgViewer/Viewer>
