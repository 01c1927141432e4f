#include "app/SuiteApplication.h"

#include "SuiteFont.h"
#include "SuiteLogo.h"
#include "SuitePalettes.h"
#include "SuiteStyle.h"
#include "app/ApplicationVersion.h"
#include "app/ChineseQtTexts.h"
#include "app/FieldGuard.h"
#include "app/ProgramFolders.h"
#include "app/ScreenGuard.h"
#include "theme/SuiteTheme.h"

#include <QDialog>

#include <clocale>

namespace RoVuzizUi {
namespace {

void UseChineseTexts()
{
    JqShared::UseChineseQtTexts();

    QLocale locale(QLocale::Chinese, QLocale::China);
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    QLocale::setDefault(locale);
    // Qt has just handed the desktop's locale to the C library, whose number texts go into files.
    std::setlocale(LC_NUMERIC, "C");
}

QIcon ProgramIcon()
{
    const QIcon installed(JqShared::ProgramDirectory() + "/Jq.ico");
    return installed.availableSizes().isEmpty() ? SuiteLook::SuiteLogo() : installed;
}

} // namespace

SuiteApplication::SuiteApplication(int& argc, char** argv) : QApplication(argc, argv)
{
    PrepareApplication();
}

int SuiteApplication::run(QWidget& window)
{
    if (qobject_cast<QDialog*>(&window))
        window.setWindowFlags(Qt::Window);
    if (!window.findChild<SuiteTheme*>({}, Qt::FindDirectChildrenOnly)) {
        window.setPalette(SuiteLook::LightPalette());
        new SuiteTheme(&window);
    }
    window.show();
    return exec();
}

void PrepareApplication()
{
    JqShared::ApplyApplicationVersion();
    QApplication::setStyle(new SuiteLook::SuiteStyle);
    QApplication::setWindowIcon(ProgramIcon());
    UseChineseTexts();
    SuiteLook::UseChineseFont();
    qApp->installEventFilter(new FieldGuard(qApp));
    qApp->installEventFilter(new ScreenGuard(qApp));
}

void PlaceOnScreen(QWidget& window, QSize size, QSize minimumSize)
{
    window.setMinimumSize(minimumSize);
    window.resize(size);
    const QRect room = RoomOnScreen(window);
    window.resize(size.boundedTo(room.size()));
    window.move(room.x() + std::max(0, (room.width() - window.width()) / 2), // the frame's corner
                room.y() + std::max(0, (room.height() - window.height()) / 2));
}

} // namespace RoVuzizUi
