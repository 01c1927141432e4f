#include "results/WebEngineReportBrowser.h"

#include "forms/Layouts.h"
#include "results/GnssReportPage.h"
#include "results/ReportBrowser.h"

#include <QFile>
#include <QOpenGLContext>
#include <QOpenGLWidget>
#include <QTemporaryDir>
#include <QWebEngineLoadingInfo>
#include <QWebEnginePage>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineView>

#include <unistd.h>

namespace DuVazuVa {

using namespace RoVuzizUi;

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
    WebEngineReportBrowser() : m_view(new QWebEngineView)
    {
        m_view->setContextMenuPolicy(Qt::NoContextMenu);
        m_view->setAcceptDrops(false);
        setLayout(Padded(Column({Grow(m_view)}), 0));
        setFocusProxy(m_view);
        // The view makes its OpenGL widget only with the first load, and Qt would then close the
        // window and open another. One that is there from the start spares the user that.
        if (QOpenGLContext().create())
            (new QOpenGLWidget(this))->hide();
    }

    void load(const QUrl& url) override
    {
        if (!m_page)
            makePage();
        m_page->wanted = MakePage(url, m_folder.filePath("page.html"));
        m_page->load(m_page->wanted);
    }

    void runScript(const QString& script) override
    {
        if (m_page)
            m_page->runJavaScript(script);
    }

private:
    void makePage()
    {
        m_page = new OneFilePage(m_view);
        QWebEngineScript lazyRows;
        lazyRows.setSourceCode(LazyRowsScript);
        lazyRows.setInjectionPoint(QWebEngineScript::DocumentCreation);
        m_page->scripts().insert(lazyRows);
        connect(m_page, &QWebEnginePage::loadingChanged, this,
                &WebEngineReportBrowser::onLoadingChanged);
        connect(m_page, &QWebEnginePage::renderProcessTerminated, this, &ReportBrowser::stopped);
        m_view->setPage(m_page);
    }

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
    QWebEngineView* m_view;
    OneFilePage* m_page = nullptr;
};

} // namespace

void InstallReportBrowser(GnssContext& context)
{
    // The browser's sandbox can't be had by root, and it would end the program over that.
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    auto* page = static_cast<GnssReportPage*>(context.pages.page(GnssPageId::Report));
    page->view().setBrowser(new WebEngineReportBrowser);
}

} // namespace DuVazuVa
