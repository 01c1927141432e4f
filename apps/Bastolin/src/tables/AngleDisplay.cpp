#include "tables/AngleDisplay.h"

#include "coordinates/CoordinateCells.h"
#include "forms/Layouts.h"
#include "tables/GnssDataTable.h"
#include "tables/GnssTexts.h"
#include "text/AngleText.h"
#include "window/GnssSettings.h"

#include <QPushButton>

#include <cmath>

namespace DuVazuVa {
namespace {

constexpr char LatitudeProperty[] = "angleLatitudeColumn";
constexpr char LongitudeProperty[] = "angleLongitudeColumn";
constexpr char MixedProperty[] = "angleMixedCoordinates";
constexpr char DecimalProperty[] = "angleDecimalDegrees";

bool IsGeographicRow(const QModelIndex& index, int latitudeColumn, int longitudeColumn)
{
    const auto text = [&](int column) {
        return ToUtf8StdString(index.siblingAtColumn(column).data().toString());
    };
    return JqAlgorithm::DetectCoordinatePairKind(text(latitudeColumn), text(longitudeColumn)) ==
           JqAlgorithm::CoordinatePairKind::Geodetic;
}

} // namespace

QPushButton* CreateAngleDisplayButton(GnssDataTable* table, int latitudeColumn, int longitudeColumn,
                                      bool mixed)
{
    table->setProperty(LatitudeProperty, latitudeColumn);
    table->setProperty(LongitudeProperty, longitudeColumn);
    table->setProperty(MixedProperty, mixed);

    auto* button = new QPushButton(table);
    button->setObjectName(table->objectName() + "AngleDisplay");
    button->setToolTip("仅切换本表经纬度显示，单独记忆；不改变计算、导出或编辑原文。");
    button->setAutoDefault(false);
    const auto show = [table, button](bool decimal) {
        table->setProperty(DecimalProperty, decimal);
        button->setText(decimal ? "角度：十进制度" : "角度：度分秒");
        table->viewport()->update();
        table->scheduleColumnFit();
    };
    const QString key = "Gnss/TableAngleDisplay/" + table->objectName();
    show(OpenGnssSettings().value(key).toBool());
    QObject::connect(button, &QPushButton::clicked, table, [table, show, key] {
        const bool decimal = !table->property(DecimalProperty).toBool();
        OpenGnssSettings().setValue(key, decimal);
        show(decimal);
    });
    return button;
}

QWidget* CreateAngleDisplayBar(GnssDataTable* table, int latitudeColumn, int longitudeColumn)
{
    using namespace RoVuzizUi;
    auto* button = CreateAngleDisplayButton(table, latitudeColumn, longitudeColumn);
    return Panel(Padded(Row({Stretch(), button}), 0));
}

QString FormatAngleCell(const QWidget* table, const QModelIndex& index)
{
    const QString text = index.data().toString();
    if (!table->property(LatitudeProperty).isValid())
        return text;
    const int latitudeColumn = table->property(LatitudeProperty).toInt();
    const int longitudeColumn = table->property(LongitudeProperty).toInt();
    const bool isLatitude = index.column() == latitudeColumn;
    if (!isLatitude && index.column() != longitudeColumn)
        return text;
    if (table->property(MixedProperty).toBool() &&
        !IsGeographicRow(index, latitudeColumn, longitudeColumn))
        return text;

    double degrees = 0;
    if (!JqShared::ParseDmsAngle(ToUtf8StdString(text), degrees) ||
        std::abs(degrees) > (isLatitude ? 90 : 180))
        return text;
    if (table->property(DecimalProperty).toBool())
        return FormatNumberText(degrees, 10) + "°";
    return FormatDms(degrees, isLatitude ? 2 : 3);
}

} // namespace DuVazuVa
