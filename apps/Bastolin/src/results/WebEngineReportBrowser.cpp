#include "results/WebEngineReportBrowser.h"

#include "forms/Layouts.h"
#include "results/GnssReportPage.h"
#include "results/ReportBrowser.h"

#include <QOpenGLContext>
#include <QOpenGLWidget>
#include <QWebEngineLoadingInfo>
#include <QWebEnginePage>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineView>

#include <unistd.h>

namespace DuVazuVa {

using namespace RoVuzizUi;

namespace {

// Laying out all tables of a large network takes many times as long as reading them. So each is
// laid out only when it comes into sight; until then its rows give its height.
constexpr char LazyTablesScript[] = R"js((() => {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync('@media screen{.report-table{content-visibility:auto;' +
                    'contain-intrinsic-height:auto calc(var(--rows,100)*32px)}}');
  document.adoptedStyleSheets = [sheet];
  addEventListener('DOMContentLoaded', () => {
    for (const block of document.querySelectorAll('.report-table'))
      block.style.setProperty('--rows', block.querySelector('table').rows.length);
  });
})();)js";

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
        m_page->wanted = url;
        m_page->load(url);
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
        QWebEngineScript lazyTables;
        lazyTables.setSourceCode(LazyTablesScript);
        lazyTables.setInjectionPoint(QWebEngineScript::DocumentCreation);
        m_page->scripts().insert(lazyTables);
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
