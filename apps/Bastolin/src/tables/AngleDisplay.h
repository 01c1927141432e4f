#pragma once

#include <QModelIndex>

class QPushButton;

// A table shows latitude and longitude as degrees, minutes and seconds or as decimal degrees. The
// choice is remembered under the table's object name and changes no cell's data.
namespace DuVazuVa {

class GnssDataTable;

/// With `mixed`, only rows whose pair is geographic are shown as angles.
QPushButton* CreateAngleDisplayButton(GnssDataTable* table, int latitudeColumn, int longitudeColumn,
                                      bool mixed = false);
/// That button at the right of a bar.
QWidget* CreateAngleDisplayBar(GnssDataTable* table, int latitudeColumn, int longitudeColumn);

/// What the cell shows; its own text unless that is a valid angle in one of the two columns.
QString FormatAngleCell(const QWidget* table, const QModelIndex& index);

} // namespace DuVazuVa
