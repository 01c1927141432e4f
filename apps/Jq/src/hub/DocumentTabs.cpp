#include "hub/DocumentTabs.h"

#include "SuiteLogo.h"

#include <QPainter>

namespace Jq {

DocumentTabs::DocumentTabs(QWidget* parent) : QTabWidget(parent)
{
    setTabsClosable(true);
    setMovable(true);
    connect(this, &QTabWidget::tabCloseRequested, this, &DocumentTabs::closePage);
}

void DocumentTabs::showPage(QWidget* page, const QString& title)
{
    setCurrentIndex(addTab(page, QString(title).replace('&', "&&")));
}

bool DocumentTabs::closeAllPages()
{
    while (count() > 0)
        if (!closePage(count() - 1))
            return false;
    return true;
}

bool DocumentTabs::closePage(int index)
{
    QWidget* page = widget(index);
    if (!page->close()) {
        setCurrentWidget(page);
        return false;
    }
    removeTab(indexOf(page));
    page->deleteLater(); // one of its own slots may be waiting further up the stack
    update();
    return true;
}

void DocumentTabs::paintEvent(QPaintEvent* event)
{
    if (count() > 0)
        return QTabWidget::paintEvent(event);

    constexpr int LogoSide = 72;
    const int textTop = height() / 2 + 20;
    QPainter painter(this);
    SuiteLook::SuiteLogo().paint(&painter, (width() - LogoSide) / 2, textTop - LogoSide - 16,
                                 LogoSide, LogoSide);
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(rect().adjusted(0, textTop, 0, 0), Qt::AlignHCenter | Qt::AlignTop,
                     "请从上方功能区选择工具\n处理过程和生成的文件记录在下方的日志中");
}

} // namespace Jq
