#pragma once

#include "merge/PointCloudMergeRecords.h"

#include <QDockWidget>

class QLabel;
class QLineEdit;
class QProgressBar;
class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;

namespace RoVuzizUi {
class LogPane;
}

namespace Terrolan {

enum class MergeTreeItemKind { None, PointCloud, Trajectory, BoundaryPolygon };

/// The dock of the strip merge. It shows what it is told and holds no state of the merge.
class PointCloudMergePanel : public QDockWidget {
    Q_OBJECT

public:
    explicit PointCloudMergePanel(QWidget* parent);
    ~PointCloudMergePanel() override;

    QString directory() const;
    void setDirectory(const QString& path);
    /// Absolute: a name alone belongs to the flights' folder.
    QString outputPath() const;
    void setOutputPath(const QString& path);
    void setSources(const std::vector<JqDomain::PointCloudMergeSource>& sources,
                    bool haveBoundaries);
    void appendLog(const QString& text);
    void setBusy(bool busy);
    void setProgress(int percent);
    void setStatusText(const QString& text);

signals:
    void chooseDirectoryRequested();
    void executeMergeRequested();
    void clearRequested();
    /// The item under the mouse, else the current one.
    void highlightChanged(const QString& sourceId, Terrolan::MergeTreeItemKind kind);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void chooseOutputPath();
    void highlight(const QTreeWidgetItem* item);

    QLineEdit* m_directory;
    QLineEdit* m_output;
    QTreeWidget* m_tree;
    QLabel* m_status;
    QProgressBar* m_progress;
    RoVuzizUi::LogPane* m_log;
    QList<QPushButton*> m_buttons;
};

} // namespace Terrolan
