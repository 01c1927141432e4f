#pragma once

#include "tables/Worksheet.h"

#include <QByteArray>

namespace JqIO {

/// A finished sheet's XML with its print layout, for which the workbook library has no words.
QByteArray WithPrintLayout(QByteArray xml, const Worksheet& sheet);

} // namespace JqIO
