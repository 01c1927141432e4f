#pragma once

#include "terrain/TerrainConversionRecords.h"

#include <QWidget>

class QProgressBar;

namespace Terrolan {

/// The two bars of a terrain conversion: the whole run, and the tiles of its current stage.
class TerrainProgressPanel : public QWidget {
public:
    explicit TerrainProgressPanel(QWidget* parent = nullptr);

    void reset();
    void showProgress(int percent, JqDomain::TerrainConversionStage stage, int done, int total);
    void showSuccess();
    /// The bars stay where they are and show this text.
    void showEnd(const QString& text);

private:
    QProgressBar* m_overall;
    QProgressBar* m_stage;
};

} // namespace Terrolan
