#pragma once

#include <QWidget>

namespace DuVazuVa {

/// What the report view needs of an embedded browser.
class ReportBrowser : public QWidget {
    Q_OBJECT
public:
    /// Shows this local file, and from then on refuses to go to any other address.
    virtual void load(const QUrl& url) = 0;
    virtual void runScript(const QString& script) = 0;

signals:
    /// One of these two answers the latest `load`.
    void loaded();
    void loadFailed();
    /// The browser's process has ended. Another `load` starts a new one.
    void stopped();
};

} // namespace DuVazuVa
