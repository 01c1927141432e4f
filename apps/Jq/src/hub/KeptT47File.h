#pragma once

#include <QString>

namespace Jq {

/// The T47 file that a page keeps for the next data. Another site's would get a wrong place from
/// it, so the page names it, unless it was chosen again, or the data lie where this site's do:
/// beside or below the file, or the data with which it was used.
class KeptT47File {
public:
    void noteChosen() { m_isKept = false; }
    void noteUsed(const QString& path, const QString& input);
    bool isDoubtful(const QString& path, const QString& input) const;

private:
    bool m_isKept = false; ///< since its last use
    QString m_path;
    QString m_dataFolder; ///< holds all data with which it was used
};

} // namespace Jq
