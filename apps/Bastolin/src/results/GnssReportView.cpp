#include "results/GnssReportView.h"

#include "files/AtomicFile.h"
#include "forms/Layouts.h"
#include "jobs/BackgroundJob.h"
#include "results/ReportBrowser.h"
#include "theme/SuiteTheme.h"
#include "window/GnssIcons.h"

#include <QDesktopServices>
#include <QDir>
#include <QEvent>
#include <QLabel>
#include <QPushButton>
#include <QStackedLayout>
#include <QTemporaryDir>
#include <QTimer>
#include <QUrl>

#include <filesystem>

namespace DuVazuVa {

using namespace RoVuzizUi;

namespace {

// For the screen only: the file, and what is printed from it, stay light.
constexpr char ThemeScript[] = R"js((() => {
  if (!document.getElementById('gnss-preview-theme')) {
    const dark = 'html.gnss-preview-dark';
    const style = document.createElement('style');
    style.id = 'gnss-preview-theme';
    style.textContent = `@media screen{
      ${dark}{color-scheme:dark}
      ${dark} body{background:#181818;color:#e6e6e6}
      ${dark} #report-directory{background:#202020;border-color:#3a3a3a}
      ${dark} #report-directory ul ul{border-color:#3a3a3a}
      ${dark} #report-directory summary,
      ${dark} #report-directory .directory-panel>summary,
      ${dark} #report-directory a{color:#c4cfdf}
      ${dark} #report-directory a:hover{background:#303030}
      ${dark} #report-directory a[aria-current]{background:#245b91;color:#ffffff}
      ${dark} h1{color:#e6e6e6}
      ${dark} h2{border-color:#409eff}
      ${dark} th,
      ${dark} td{border-color:#444444}
      ${dark} th{background:#282828}
      ${dark} tr:nth-child(even){background:#202020}
      ${dark} .note{color:#b0bac5}
      ${dark} a{color:#75b8ff}
      ${dark} .network-image{filter:invert(.9) hue-rotate(180deg)}
    }`;
    document.head.appendChild(style);
  }
  document.documentElement.classList.toggle('gnss-preview-dark', %1);})();)js";

/// An archive's disk is read-only, and its report is wanted all the same.
QString BaseFolderOf(const QString& projectPath)
{
    const QDir folder = QFileInfo(projectPath).absoluteDir();
    const bool isReadOnly = folder.exists() && !QFileInfo(folder.path()).isWritable();
    return projectPath.isEmpty() || isReadOnly ? QDir::tempPath() : folder.filePath("reports");
}

struct Request {
    GnssReportView::MakeHtml makeHtml;
    QString basePath;
};

struct Written {
    std::shared_ptr<const std::string> html = {}; // nothing after a failure
    bool isNew = false;
    QString error = {};
};

/// Leaves the file alone when it holds that text already.
Written WriteReport(const Request& request, const QString& path, const std::string* present,
                    const JqShared::CancelCallback& canceled)
{
    Written written;
    std::string failure;
    (void)JqShared::Attempt(&failure, [&] {
        auto html = std::make_shared<const std::string>(request.makeHtml(canceled));
        written.isNew = !present || *present != *html;
        if (written.isNew) {
            JqIO::AtomicFile file(path);
            if (file.isOpen())
                file.write(html->data(), std::ssize(*html));
            if (!file.Commit())
                ThrowRuntimeError(file.errorString());
        }
        written.html = std::move(html);
    });
    written.error = QString::fromStdString(failure);
    return written;
}

} // namespace

struct GnssReportView::Impl {
    bool prepareFolder(const QString& base);
    void writeNext();
    void takeOver(Written written);
    bool hasFile() const { return html && QFileInfo::exists(filePath); }
    void loadIfDue();
    void showStatus(const QString& text);
    void showReport();
    void applyTheme();

    GnssReportView& view;
    QStackedLayout* stack = new QStackedLayout(&view);
    QWidget* statusPage = new QWidget;
    QLabel* status = new QLabel("报告生成后在此显示");
    QPushButton* openButton = new QPushButton(GnssIcon("browser"), "在浏览器中打开报告");
    ReportBrowser* browser = nullptr;

    std::unique_ptr<QTemporaryDir> folder = {};
    QString basePath = {};
    QString filePath = {};
    std::shared_ptr<const std::string> html = {}; // what the file holds; null after a failure
    int revision = 0;
    bool loadDue = false;
    bool loaded = false;
    std::optional<Request> next = {};
    bool isCovered = false; // since a new report is long in coming
    QTimer cover{};
    JqShared::BackgroundJob job{}; // last, since it uses the folder
};

bool GnssReportView::Impl::prepareFolder(const QString& base)
{
    if (folder && basePath == base && QFileInfo::exists(folder->path()))
        return true;
    const auto fail = [&](const QString& reason) {
        showStatus(QString("无法创建报告目录：%1\n%2").arg(QDir::toNativeSeparators(base), reason));
        return false;
    };
    std::error_code error;
    std::filesystem::create_directories(QFile::encodeName(base).toStdString(), error);
    if (error)
        return fail(qt_error_string(error.value()));
    auto made = std::make_unique<QTemporaryDir>(base + "/VeZevoReport-XXXXXX");
    if (!made->isValid())
        return fail(made->errorString());
    folder = std::move(made);
    basePath = base;
    return true;
}

// One at a time, so that an earlier report never replaces a later one.
void GnssReportView::Impl::writeNext()
{
    if (job.isRunning())
        return job.cancel();
    const Request request = *std::exchange(next, {});
    const auto present = basePath == request.basePath && hasFile() ? html : nullptr;
    if (!prepareFolder(request.basePath)) {
        loadDue = false;
        return html.reset();
    }
    cover.start(300);
    filePath = folder->filePath("平差报告.html");
    job.start(
        [request, path = filePath, present](const JqShared::JobControl& control) {
            return WriteReport(request, path, present.get(), control.canceled);
        },
        [this](Written written) { takeOver(std::move(written)); });
}

void GnssReportView::Impl::takeOver(Written written)
{
    cover.stop();
    if (written.html || !next) // one that was canceled in time has left the file as it was
        html = written.html;
    loadDue = html && (loadDue || (written.html && written.isNew));
    if (next)
        return writeNext();
    if (!html)
        return showStatus(QString("无法写入报告文件：%1\n%2")
                              .arg(QDir::toNativeSeparators(filePath), written.error));
    if (loadDue)
        loadIfDue();
    else if (isCovered)
        showReport();
}

void GnssReportView::Impl::loadIfDue()
{
    if (!view.isVisible() || !std::exchange(loadDue, false))
        return;
    if (!browser)
        return showStatus("报告浏览器不可用，可在浏览器中查看。");
    showStatus("正在加载报告…");
    QUrl url = QUrl::fromLocalFile(filePath);
    url.setQuery("revision=" + QString::number(++revision)); // a new address is never cached
    browser->load(url);
}

void GnssReportView::Impl::showStatus(const QString& text)
{
    loaded = isCovered = false;
    status->setText(text);
    openButton->setVisible(QFileInfo::exists(filePath));
    statusPage->show();
    stack->setCurrentWidget(statusPage);
}

void GnssReportView::Impl::showReport()
{
    if (!html) // a newer report has failed meanwhile, and its message stays
        return;
    loaded = true;
    applyTheme();
    stack->setCurrentWidget(browser);
    statusPage->hide();
}

void GnssReportView::Impl::applyTheme()
{
    if (loaded)
        browser->runScript(QString(ThemeScript).arg(IsDarkTheme(&view) ? "true" : "false"));
}

GnssReportView::GnssReportView(QWidget* parent) : QWidget(parent), m(new Impl{*this})
{
    setObjectName("gnssReport");
    m->status->setObjectName("gnssReportStatus");
    m->status->setTextFormat(Qt::PlainText);
    m->status->setWordWrap(true);
    m->status->setAlignment(Qt::AlignCenter);
    m->statusPage->setLayout(
        Column({Stretch(), m->status, Row({Stretch(), m->openButton, Stretch()}), Stretch()}));
    m->openButton->hide();
    m->cover.setSingleShot(true);
    connect(&m->cover, &QTimer::timeout, this, [this] {
        if (!m->loaded)
            return;
        m->showStatus("正在生成报告…");
        m->isCovered = true;
    });
    // The status covers the browser, which so lays a report out only once, at its final size.
    m->statusPage->setAutoFillBackground(true);
    m->stack->setStackingMode(QStackedLayout::StackAll);
    m->stack->addWidget(m->statusPage);
    connect(m->openButton, &QPushButton::clicked, this,
            [this] { QDesktopServices::openUrl(QUrl::fromLocalFile(m->filePath)); });
}

GnssReportView::~GnssReportView()
{
    if (m->browser)
        m->browser->disconnect(this); // it may signal while it goes, which is after `m`
}

void GnssReportView::setBrowser(ReportBrowser* browser)
{
    m->browser = browser;
    m->stack->addWidget(browser);
    m->statusPage->raise();
    setFocusProxy(browser);
    connect(browser, &ReportBrowser::loaded, this, [this] { m->showReport(); });
    connect(browser, &ReportBrowser::loadFailed, this,
            [this] { m->showStatus("报告加载失败，可在浏览器中查看。"); });
    connect(browser, &ReportBrowser::stopped, this,
            [this] { m->showStatus("报告浏览器已停止，可在浏览器中继续查看。"); });
}

void GnssReportView::writeReport(const MakeHtml& makeHtml, const QString& projectPath)
{
    m->next = Request{makeHtml, BaseFolderOf(projectPath)};
    m->writeNext();
}

bool GnssReportView::isWriting() const
{
    return m->job.isRunning();
}

bool GnssReportView::hasReportFile() const
{
    return m->hasFile();
}

void GnssReportView::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    m->loadIfDue();
}

void GnssReportView::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        m->applyTheme();
}

} // namespace DuVazuVa
