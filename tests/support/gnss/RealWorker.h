#pragma once

#include "TestFiles.h"
#include "app/ProgramFolders.h"

#include <QFile>

namespace JqTest {

/// While it lives, the program folder is a fresh one that holds the built GNSS worker. The test's
/// needs.txt must name Gorvath.
class RealWorker {
public:
    RealWorker()
    {
        QFile::link(ProgramPath("Jq/Gorvath.exe"), m_home.path("Gorvath.exe"));
        JqShared::SetProgramDirectory(m_home.path());
    }
    ~RealWorker() { JqShared::SetProgramDirectory({}); }

private:
    TempFolder m_home;
};

} // namespace JqTest
