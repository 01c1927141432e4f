#include "app/SuiteApplication.h"

#include "SuiteFont.h"
#include "SuiteLogo.h"
#include "SuitePalettes.h"
#include "SuiteStyle.h"
#include "app/ApplicationVersion.h"
#include "app/ChineseQtTexts.h"
#include "app/FieldGuard.h"
#include "app/ProgramFolders.h"
#include "theme/SuiteTheme.h"

#include <QDialog>
#include <QScreen>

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
}

void PlaceOnScreen(QWidget& window, QSize size, QSize minimumSize)
{
    window.setMinimumSize(minimumSize);
    window.resize(size);
    if (const QScreen* screen = QApplication::primaryScreen()) {
        // The frame has no size before the window is shown; `move` places its outer corner.
        const QRect room = screen->availableGeometry().adjusted(0, 0, -8, -40);
        window.resize(size.boundedTo(room.size()));
        window.move(room.x() + std::max(0, (room.width() - window.width()) / 2),
                    room.y() + std::max(0, (room.height() - window.height()) / 2));
    }
}

} // namespace RoVuzizUi
