#pragma once

#include "jobs/Progress.h"

#include <QWidget>

#include <memory>
#include <string>

namespace DuVazuVa {

class ReportBrowser;

/// Shows an HTML report in the window's theme. The report lies in a temporary folder under
/// "reports" beside the project, which goes with the view. Whenever the embedded browser can't
/// show it, a text says why and a button opens the file in the desktop's browser.
class GnssReportView : public QWidget {
    Q_OBJECT
public:
    explicit GnssReportView(QWidget* parent = nullptr);
    ~GnssReportView() override;

    /// Takes it over. Call it at most once.
    void setBrowser(ReportBrowser* browser);

    /// Has the report made and written on another thread, and loads it as soon as the view is
    /// visible. The same text as before leaves the reader's place alone.
    using MakeHtml = std::function<std::string(const JqShared::CancelCallback&)>;
    void writeReport(const MakeHtml& makeHtml, const QString& projectPath);
    bool isWriting() const;
    /// The latest report was written and is still on disk.
    bool hasReportFile() const;

protected:
    void showEvent(QShowEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace DuVazuVa
