#pragma once

#include "DialogDriver.h"
#include "TestFiles.h"

#include <QFile>
#include <gtest/gtest.h>

namespace JqTest {

/// A script in the place of a program that the code under test starts. It notes how it was called.
class StandInProgram {
public:
    struct Call {
        QString workingFolder;
        QStringList arguments;
    };

    explicit StandInProgram(const QString& path) : m_notePath(path + ".call")
    {
        WriteBytes(path, "#!/bin/sh\n"
                         "printf '%s\\n' \"$(pwd -P)\" \"$@\" > \"$0.new\"\n"
                         "mv \"$0.new\" \"$0.call\"\n");
        QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }

    bool wasCalled() const { return QFile::exists(m_notePath); }

    /// Waits for the call and forgets it.
    Call takeCall() const
    {
        EXPECT_TRUE(waitUntil([this] { return wasCalled(); }));
        const auto lines = QString::fromUtf8(ReadBytes(m_notePath)).split('\n', Qt::SkipEmptyParts);
        QFile::remove(m_notePath);
        return {lines.value(0), lines.mid(1)};
    }

private:
    QString m_notePath;
};

} // namespace JqTest
