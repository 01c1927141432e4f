#include "results/WebEngineReportBrowser.h"

#include "forms/Layouts.h"
#include "gnss/ObservedNetwork.h"
#include "results/GnssReportPage.h"
#include "results/ReportBrowser.h"

#include <QFile>
#include <QOpenGLContext>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <QTimer>
#include <QWebEngineLoadingInfo>
#include <QWebEnginePage>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineView>

#include <unistd.h>

QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_gl_set_global_share_context(QOpenGLContext* context); // not in Qt's headers
QT_END_NAMESPACE

namespace DuVazuVa {

using namespace RoVuzizUi;
using JqAlgorithm::Gnss::NetworkBaselines;

namespace {

// A large network's report has hundreds of thousands of cells, which take seconds to read and far
// longer to lay out. So the page gets its groups of rows as plain text, and turns into cells only
// those that are near the reader's place; the others are a gap of the same height.
constexpr char RowsBegin[] = "<tbody><script type=\"text/plain\">";
constexpr char RowsEnd[] = "</script></tbody>";

constexpr char LazyRowsScript[] = R"js((() => {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('@media screen{.report-table{content-visibility:auto;' +
                    'contain-intrinsic-height:auto calc(var(--rows)*32px)}}');
  document.adoptedStyleSheets = [sheet];
  const texts = new Map();
  const fill = group => { group.innerHTML = texts.get(group); };
  const empty = (group, height) => {
    group.innerHTML = `<tr><td colspan="99" style="height:${height}px;padding:0"></td></tr>`;
  };
  const nearby = new IntersectionObserver(changes => {
    for (const {target, isIntersecting, boundingClientRect} of changes) {
      const filled = target.rows.length > 1;
      if (isIntersecting && !filled) fill(target);
      else if (!isIntersecting && filled && boundingClientRect.height) {
        empty(target, boundingClientRect.height);
      }
    }
  }, {rootMargin: '1500px'});
  addEventListener('DOMContentLoaded', () => {
    for (const block of document.querySelectorAll('.report-table')) {
      let rows = 1;
      const groups = [...block.querySelectorAll('tbody')];
      for (const group of groups) {
        const text = group.textContent;
        const count = text.split('<tr>').length - 1;
        rows += count;
        texts.set(group, text);
        if (groups.length > 1) {
          empty(group, count * 32);
          nearby.observe(group);
        } else {
          fill(group);
        }
      }
      block.style.setProperty('--rows', rows);
    }
  });
})();)js";

/// Writes the page's form of a report to `path`; the report itself when that fails.
QUrl MakePage(const QUrl& report, const QString& path)
{
    QFile source(report.toLocalFile());
    QFile page(path);
    if (!source.open(QIODevice::ReadOnly) || !page.open(QIODevice::WriteOnly))
        return report;
    QByteArray html = source.readAll();
    html.replace("<tbody>", RowsBegin).replace("</tbody>", RowsEnd);
    if (page.write(html) != html.size() || !page.flush())
        return report;
    QUrl url = report;
    url.setPath(page.fileName());
    return url;
}

/// A page that goes nowhere but to one file, with any query or fragment.
class OneFilePage final : public QWebEnginePage {
public:
    using QWebEnginePage::QWebEnginePage;

    QUrl wanted;

protected:
    bool acceptNavigationRequest(const QUrl& target, NavigationType, bool) override
    {
        return target.isLocalFile() && target.toLocalFile() == wanted.toLocalFile();
    }
};

/// Uses the default profile, which stores nothing.
class WebEngineReportBrowser final : public ReportBrowser {
public:
    /// Takes 0.1 s, and as much again on other threads.
    void start()
    {
        if (m_page)
            return;
        auto* view = new QWebEngineView;
        view->setContextMenuPolicy(Qt::NoContextMenu);
        view->setAcceptDrops(false);
        setLayout(Padded(Column({Grow(view)}), 0));
        setFocusProxy(view);
        m_page = new OneFilePage(view);
        QWebEngineScript lazyRows;
        lazyRows.setSourceCode(LazyRowsScript);
        lazyRows.setInjectionPoint(QWebEngineScript::DocumentCreation);
        m_page->scripts().insert(lazyRows);
        connect(m_page, &QWebEnginePage::loadingChanged, this,
                &WebEngineReportBrowser::onLoadingChanged);
        connect(m_page, &QWebEnginePage::renderProcessTerminated, this, &ReportBrowser::stopped);
        view->setPage(m_page);
    }

    void load(const QUrl& url) override
    {
        start();
        m_page->wanted = MakePage(url, m_folder.filePath("page.html"));
        m_page->load(m_page->wanted);
    }

    void runScript(const QString& script) override
    {
        if (m_page)
            m_page->runJavaScript(script);
    }

private:
    void onLoadingChanged(const QWebEngineLoadingInfo& info)
    {
        // What was refused, or replaced by a newer report, says nothing about the wanted one.
        if (!info.url().matches(m_page->wanted, QUrl::RemoveFragment))
            return;
        if (info.status() == QWebEngineLoadingInfo::LoadSucceededStatus)
            emit loaded();
        else if (info.status() == QWebEngineLoadingInfo::LoadFailedStatus)
            emit loadFailed();
    }

    QTemporaryDir m_folder; // not beside the report: the page's form of it prints empty tables
    OneFilePage* m_page = nullptr;
};

} // namespace

void PrepareReportBrowser()
{
    // Qt WebEngine would make one as soon as there is an application, and that takes longer than
    // the rest of the start. Nothing draws with it.
    qt_gl_set_global_share_context(new QOpenGLContext);
}

void InstallReportBrowser(GnssContext& context)
{
    // With OpenGL, Qt would replace the whole window when the browser starts.
    QQuickWindow::setSceneGraphBackend("software");
    // The browser's sandbox can't be had by root, and it would end the program over that.
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");

    auto* browser = new WebEngineReportBrowser;
    auto* page = static_cast<GnssReportPage*>(context.pages.page(GnssPageId::Report));
    page->view().setBrowser(browser);
    QObject::connect(&context.state, &GnssStateController::refreshFinished, browser,
                     [browser, &state = context.state] {
                         if (!state.isBusy() && !NetworkBaselines(state.project()).empty())
                             QTimer::singleShot(300, browser, &WebEngineReportBrowser::start);
                     });
}

} // namespace DuVazuVa
