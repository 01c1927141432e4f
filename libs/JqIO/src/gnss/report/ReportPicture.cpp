#include "gnss/report/ReportPicture.h"

#include "gnss/ObservedNetwork.h"
#include "text/Utf8.h"

#include <QBuffer>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>

#include <algorithm>
#include <unordered_map>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr int Width = 920;
constexpr int Height = 460;
constexpr std::size_t LabelledPoints = 80;

using Positions = std::unordered_map<std::string_view, QPointF>;

Positions PlacePoints(const std::vector<AdjustedPoint>& points)
{
    const auto extent = [&points](int axis) {
        const auto [least, most] = std::ranges::minmax_element(
            points, {}, [axis](const AdjustedPoint& point) { return point.local[axis]; });
        return std::pair(least->local[axis], most->local[axis]);
    };
    const auto [left, right] = extent(0);
    const auto [bottom, top] = extent(1);
    const double scale =
        std::min(740 / std::max(right - left, 1.0), 340 / std::max(top - bottom, 1.0));
    Positions positions;
    for (const AdjustedPoint& point : points) {
        positions.try_emplace(point.name,
                              Width / 2.0 + (point.local[0] - (left + right) / 2) * scale,
                              Height / 2.0 - (point.local[1] - (bottom + top) / 2) * scale);
    }
    return positions;
}

void DrawBaselines(QPainter& painter, const Project& project, const AdjustmentResult& result,
                   const Positions& positions)
{
    std::unordered_map<std::string_view, bool> exceeded;
    for (const BaselineResidual& baseline : result.baselines)
        exceeded.try_emplace(baseline.id, baseline.checkExceeded);
    const QPen sound(QColor(0x6b9d9f), 1.3);
    const QPen faulty(QColor(0xc14736), 2.4);
    for (const Baseline* baseline : JqAlgorithm::Gnss::NetworkBaselines(project)) {
        const auto from = positions.find(baseline->from);
        const auto to = positions.find(baseline->to);
        if (!baseline->enabled || from == positions.end() || to == positions.end())
            continue;
        painter.setPen(exceeded[baseline->id] ? faulty : sound);
        painter.drawLine(from->second, to->second);
    }
}

void DrawMarker(QPainter& painter, QPointF at, bool held)
{
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(held ? 0xae7735 : 0x24646c));
    if (held)
        painter.drawRect(QRectF(at.x() - 4, at.y() - 4, 8, 8));
    else
        painter.drawEllipse(at, 4, 4);
}

void DrawLabel(QPainter& painter, QPointF at, const std::string& name)
{
    const QFontMetrics metrics = painter.fontMetrics();
    const QString text = metrics.elidedText(ToQString(name), Qt::ElideRight, 150);
    painter.setPen(QColor(0x283a42));
    painter.drawText(
        QPointF(std::clamp(at.x() + 7, 8.0, Width - 8.0 - metrics.horizontalAdvance(text)),
                std::clamp(at.y() - 7, 20.0, Height - 12.0)),
        text);
}

void DrawLegend(QPainter& painter, bool positioned)
{
    painter.setPen(QPen(QColor(0x41545e), 1.5));
    painter.drawLine(38, 74, 38, 30);
    painter.drawLine(38, 74, 82, 74);
    painter.drawText(33, 23, positioned ? "N" : "Y");
    painter.drawText(88, 78, positioned ? "E" : "X");
    painter.drawText(20, 440, "方形：固定水平分量    红线：分量限差超限基线");
}

QImage PaintNetwork(const Project& project, const AdjustmentResult& result)
{
    const Positions positions = PlacePoints(result.points);
    QImage image(Width, Height, QImage::Format_ARGB32_Premultiplied);
    image.fill(QColor(0xf7f9fa));
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // The program's own font comes next: it has the Chinese forms of the characters.
    painter.setFont(QFont({"Microsoft YaHei", QGuiApplication::font().family()}, 9));
    DrawBaselines(painter, project, result, positions);
    for (std::size_t index = 0; const AdjustedPoint& point : result.points) {
        DrawMarker(painter, positions.at(point.name), point.horizontalHeld);
        if (index++ < LabelledPoints)
            DrawLabel(painter, positions.at(point.name), point.name);
    }
    DrawLegend(painter, result.positioned);
    painter.end();
    return image;
}

} // namespace

std::string NetworkPicture(const Project& project, const AdjustmentResult& result)
{
    if (result.points.empty() || !qobject_cast<QGuiApplication*>(QCoreApplication::instance()))
        return "<p>当前环境不支持网图绘制。</p>";
    QBuffer png;
    if (!png.open(QIODevice::WriteOnly) || !PaintNetwork(project, result).save(&png, "PNG"))
        return "<p>网图生成失败。</p>";
    return R"(<p><img class="network-image" alt="控制网示意图" width="660" height="330" )"
           R"(src="data:image/png;base64,)" +
           png.data().toBase64().toStdString() + R"("></p>)";
}

} // namespace JqIO::Gnss
