#pragma once

#include <QApplication>

namespace RoVuzizUi {

/// The application object of every program with windows:
///
///     RoVuzizUi::SuiteApplication application(argc, argv);
///     HubWindow window;
///     return application.run(window);
class SuiteApplication : public QApplication {
public:
    SuiteApplication(int& argc, char** argv);

    /// Shows the window and runs the event loop; gives the exit code. A dialog gets the
    /// minimise and maximise buttons of a main window.
    int run(QWidget& window);
};

/// What SuiteApplication does to the application, for one made elsewhere: version, icon, style,
/// a Chinese font, Qt's own texts in Chinese, '.' as decimal point whatever the desktop uses, and
/// the FieldGuard and the ScreenGuard.
void PrepareApplication();

/// Sizes the window, no larger than the screen allows, and centres it there.
void PlaceOnScreen(QWidget& window, QSize size, QSize minimumSize);

} // namespace RoVuzizUi
