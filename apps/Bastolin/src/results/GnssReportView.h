#pragma once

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

    /// Writes the report and loads it, as soon as the view is visible. The report that is already
    /// there is left alone, and the reader's place with it. False when it can't be written.
    bool WriteReportFiles(std::string html, const QString& projectPath);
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
