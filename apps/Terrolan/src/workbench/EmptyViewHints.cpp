#include "workbench/EmptyViewHints.h"

#include "shell/WorkbenchContext.h"
#include "workbench/Controllers.h"

#include <QFontMetrics>
#include <QGuiApplication>
#include <QPainter>
#include <QRasterWindow>

namespace Terrolan {

namespace {

class HintWindow final : public QRasterWindow {
public:
    HintWindow(ViewWindow& view, const QString& text, std::function<bool()> isEmpty)
        : QRasterWindow(&view), m_view(view), m_text(text), m_isEmpty(std::move(isEmpty))
    {
        setFlags(Qt::WindowTransparentForInput | Qt::WindowDoesNotAcceptFocus);
        resize(QFontMetrics(QGuiApplication::font()).size(0, text).grownBy({4, 4, 4, 4}));
        // Whatever fills or empties a view, or resizes it, also draws it.
        connect(&view, &QOpenGLWindow::frameSwapped, this, &HintWindow::follow);
    }

private:
    void follow()
    {
        const bool wanted = !m_view.isShutDown() && m_isEmpty();
        if (wanted) {
            const osg::Vec4 clear = m_view.viewer()->getCamera()->getClearColor();
            m_background = QColor::fromRgbF(clear.r(), clear.g(), clear.b());
            setPosition((m_view.width() - width()) / 2, (m_view.height() - height()) / 2);
            update();
        }
        setVisible(wanted);
    }

    void paintEvent(QPaintEvent*) override
    {
        const QRect all(QPoint(), size());
        QPainter painter(this);
        painter.fillRect(all, m_background);
        painter.setPen(QColor("#b4bfcd"));
        painter.drawText(all, Qt::AlignCenter, m_text);
    }

    ViewWindow& m_view;
    QString m_text;
    std::function<bool()> m_isEmpty;
    QColor m_background;
};

} // namespace

void AddEmptyViewHints(WorkbenchContext& context, const Controllers& controllers)
{
    using enum ViewKind;
    const auto isEmpty = [&](ViewKind view) {
        return context.layers.entries(view).isEmpty() && !controllers.drawing.unfinishedLine() &&
               (view != Planar || controllers.merge.polygons().empty());
    };
    const QString hint =
        "还没有图层\n\n影像、高程和模型：倾斜摄影 → %1\nLAS、LAZ 和 JLAS：点云 → 加载点云";
    for (const ViewKind view : {Planar, Projected}) {
        context.views.hooks(view).isEmpty = [=] { return isEmpty(view); };
        new HintWindow(*context.views.window(view),
                       hint.arg(view == Planar ? "平面视图" : "投影三维"),
                       context.views.hooks(view).isEmpty);
    }
}

} // namespace Terrolan
