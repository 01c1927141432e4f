#pragma once

#include "gnss/Project.h"

#include <QInputDialog>

namespace DuVazuVa {

/// Asks on which UTC day an RTCM 3 file was recorded, until the answer is a date. It proposes the
/// day of the project's other files when they all have the same.
class GnssRtcmDateDialog : public QInputDialog {
public:
    GnssRtcmDateDialog(QWidget* parent, const JqDomain::Gnss::Project& project, const QString& path,
                       const QString& message);

    /// Noon of the typed day in GPS seconds; 0 when the text is no date.
    double noonGps() const;

    void done(int result) override;

private:
    QString m_fileName;
};

} // namespace DuVazuVa
