#include "drone/DroneViews.h"

#include "forms/Layouts.h"

#include <QSplitter>
#include <QTableView>

namespace Jq {

void SetUpPathTable(QTableView* table)
{
    table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->setAlternatingRowColors(true);
    table->setWordWrap(false);
    table->setTextElideMode(Qt::ElideLeft);
    table->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
}

QLayout* SettingsBesideResults(QWidget* settings, int settingsWidth, QWidget* results)
{
    auto* splitter = new QSplitter;
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(settings);
    splitter->addWidget(results);
    splitter->setStretchFactor(1, 1);
    splitter->setSizes({settingsWidth, 2 * settingsWidth});
    return RoVuzizUi::Padded(RoVuzizUi::Row({splitter}), 10);
}

} // namespace Jq
