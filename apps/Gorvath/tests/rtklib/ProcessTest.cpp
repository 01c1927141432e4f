#include "ErrorOf.h"
#include "Errors.h"
#include "TestFiles.h"
#include "gnss/WithoutRtklib.h"
#include "rtklib/RtklibProcess.h"

#include <gmock/gmock.h>

namespace {

using namespace Gorvath;
using namespace testing;

class Rtklib : public Test {
protected:
    ~Rtklib() override { qputenv("PATH", path); }

    /// Puts a program in the place of RTKLIB's.
    void standIn(const char* name, const QByteArray& script)
    {
        QFile::setPermissions(folder.write(name, "#!/bin/sh\n" + script),
                              QFile::ReadOwner | QFile::ExeOwner);
        qputenv("PATH", folder.path("").toUtf8() + ':' + path);
    }

    const QByteArray path = qgetenv("PATH");
    JqTest::TempFolder folder;
};

TEST_F(Rtklib, AMissingProgramNamesItsPackage)
{
    const JqTest::WithoutRtklib bare;
    EXPECT_THAT(ErrorOf([&] { RunRtklib("convbin", {}, folder.path(""), [] {}); }),
                HasSubstr("rtklib"));
}

TEST_F(Rtklib, ACancelEndsTheProgramAtOnceAndAFailureIsTold)
{
    standIn("convbin", "echo $$ > id; exec sleep 600");
    EXPECT_EQ(ErrorOf([&] {
                  RunRtklib("convbin", {}, folder.path(""), [&] {
                      Require(JqTest::ReadBytes(folder.path("id")).isEmpty(), "canceled");
                  });
              }),
              "canceled");
    const QByteArray id = JqTest::ReadBytes(folder.path("id")).trimmed();
    EXPECT_FALSE(QFile::exists("/proc/" + id));

    standIn("rnx2rtkp", "exit 3");
    EXPECT_THAT(ErrorOf([&] { RunRtklib("rnx2rtkp", {}, folder.path(""), [] {}); }),
                HasSubstr("rnx2rtkp"));
}

} // namespace
