#pragma once

#include <QDesktopServices>
#include <QTextBrowser>
#include <QUrl>

namespace JqTest {

/// While it lives, local files and folders that the program opens on the desktop are only listed.
class OpenedOnDesktop {
public:
    OpenedOnDesktop()
    {
        QObject::connect(&m_receiver, &QTextBrowser::anchorClicked,
                         [this](const QUrl& url) { paths << url.toLocalFile(); });
        QDesktopServices::setUrlHandler("file", &m_receiver, "anchorClicked");
    }
    ~OpenedOnDesktop() { QDesktopServices::unsetUrlHandler("file"); }

    QStringList paths;

private:
    QTextBrowser m_receiver; // lends a signal that takes a URL: tests are built without moc
};

} // namespace JqTest
