#include "TestFiles.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <gtest/gtest.h>

using namespace JqTest;

namespace {

class UnattendedConversion : public testing::Test {
protected:
    /// Without any display. Gives the exit code.
    int run(const QStringList& arguments)
    {
        auto environment = QProcessEnvironment::systemEnvironment();
        for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"})
            environment.remove(name);
        QProcess program;
        program.setProcessEnvironment(environment);
        program.setProcessChannelMode(QProcess::MergedChannels);
        program.setWorkingDirectory(folder.path());
        program.start(ProgramPath("DeVoz/Drusket.exe"),
                      arguments + QStringList{"--convert-jqf", "--result-file=result.json"});
        EXPECT_TRUE(program.waitForFinished(-1) && program.exitStatus() == QProcess::NormalExit);
        EXPECT_EQ(program.readAll(), "");
        return program.exitCode();
    }
    QJsonObject json(const QString& name) const
    {
        return QJsonDocument::fromJson(folder.read(name)).object();
    }

    TempFolder folder;
    const QString input = "--input=" + SamplePath("Drusket/dom.tif");
};

} // namespace

TEST_F(UnattendedConversion, ReportsThePackageAndItsProgress)
{
    ASSERT_EQ(run({input, "--output", "影像.JDOM", "--output=second.jdom", "--quality", "abc",
                   "--progress-file", "progress.json"}),
              0);
    const QJsonObject result = json("result.json"), progress = json("progress.json");
    EXPECT_TRUE(result["success"].toBool());
    EXPECT_EQ(result["fileSizeBytes"].toInteger(), folder.read("影像.JDOM").size());
    EXPECT_EQ(result["levelCount"].toInt(), 11); // 1024 pixels halved down to 1
    EXPECT_EQ(result["tileCount"].toInt(), 4 + 10);
    EXPECT_EQ(progress["stage"].toInt(), 4);
    EXPECT_EQ(progress["percentage"].toInt(), 100);
    EXPECT_TRUE(progress["updatedAtUtc"].toString().endsWith('Z'));
}

TEST_F(UnattendedConversion, TheExitCodeSaysWhatWentWrong)
{
    folder.write("old.jdom", "old");
    folder.write("broken.tif", QByteArray("II*\0\xff\xff\xff\x0f", 8));
    const struct {
        QStringList arguments;
        int code;
        const char* summary;
    } cases[] = {
        {{"--input=  ", "--output=a.jdom"}, 2, "后台转换缺少 --input 或 --output 参数"},
        {{input, "--output=a.jdom", "--quality=30"}, 3, "JPEG 质量必须在 50 到 100 之间"},
        {{input, "--output=old.jdom", "--overwrite=1"}, 3, "目标 JDOM 已存在，且未允许覆盖"},
        {{"--input=broken.tif", "--output=a.jdom"}, 3, ""},
        {{input, "--output=old.jdom", "--overwrite", "--progress-file=none/p.json"}, 0, ""},
        {{input, "--output=a.jdom", "--result-file", "none/r.json"}, 4, ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(run(c.arguments), c.code) << c.arguments.join(' ').toStdString();
        EXPECT_TRUE(json("result.json")["summary"].toString().contains(c.summary)) << c.summary;
    }
}
