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

#ifdef __SANITIZE_ADDRESS__
/// Libraries stay loaded, so that the search for leaks can tell whose code a block came from.
extern "C" int dlclose(void*) noexcept
{
    return 0;
}
#endif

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
