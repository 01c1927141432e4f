#pragma once

#include "baselines/GnssJobDialog.h"
#include "gnss/GnssProcessingService.h"

#include <array>

class QLabel;
class QProgressBar;

namespace DuVazuVa {

class GnssImportProgressRow;

/// Shows an observation import: the total, which never moves back, and up to five files.
class GnssImportProgressDialog : public GnssJobDialog {
public:
    GnssImportProgressDialog(QWidget* parent, int fileCount);

    /// Ignored after `showCanceling`.
    void report(const JqService::ImportProgress& progress);
    /// A step after the files are read, from which on the import can't be cancelled.
    void showFinalStep(const char* text, int percent);
    void showCanceling();

private:
    static constexpr int RowCount = 5;

    void reportFile(const QString& path, const QString& phase, int percent);

    int m_fileCount;
    bool m_canceling = false;
    QLabel* m_phase;
    QLabel* m_count;
    QProgressBar* m_total;
    std::array<GnssImportProgressRow*, RowCount> m_rows{};
    std::array<QString, RowCount> m_rowPaths; // empty: the row is free
};

} // namespace DuVazuVa
