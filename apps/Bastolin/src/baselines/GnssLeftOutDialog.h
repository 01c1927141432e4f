#pragma once

#include <QDialog>

namespace DuVazuVa {

/// Lists the files that an import couldn't take, one a line, to read and to copy.
class GnssLeftOutDialog : public QDialog {
public:
    GnssLeftOutDialog(const QString& summary, const QStringList& files, QWidget* parent);
};

} // namespace DuVazuVa
