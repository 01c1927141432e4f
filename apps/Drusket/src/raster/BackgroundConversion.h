#pragma once

#include <QStringList>

namespace Drusket {

/// The value after "key=", or else the argument after "key", whatever it looks like. The first
/// match counts; without one the text is empty.
QString ReadOptionValue(const QStringList& arguments, const QString& key);

/// Packs one GeoTIFF without a window, as docs/guides/drusket-batch.md describes, and gives the
/// exit code. It reports only through that and its two JSON files.
int RunBackgroundJqfConversion(const QStringList& arguments);

} // namespace Drusket
