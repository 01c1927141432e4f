#include <QApplication>
#include <QDir>
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {

/// Points every place where programs keep per-user files into `home`.
void MoveHomeTo(const QString& home)
{
    qputenv("HOME", home.toUtf8());
    for (const char* name :
         {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"})
        qunsetenv(name);
    qputenv("XDG_RUNTIME_DIR", home.toUtf8());
}

} // namespace

int main(int argc, char** argv)
{
    testing::InitGoogleMock(&argc, argv);
    const QTemporaryDir home;
    MoveHomeTo(home.path());
    if (!qEnvironmentVariableIsSet("JQ_TEST_DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");

    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    const QApplication application(argc, argv);
    QDir(QCoreApplication::applicationDirPath() + "/system").removeRecursively();
    return RUN_ALL_TESTS();
}
