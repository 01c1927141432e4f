// Precompiled for tests.
#include "Widgets.h"

#include <QProcess>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
