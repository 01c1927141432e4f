#include "merge/PointCloudMergePanel.h"

#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "forms/LogPane.h"
#include "forms/PathDrop.h"
#include "pointcloud/LasSources.h"
#include "text/Utf8.h"

#include <QDir>
#include <QEvent>
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QTreeWidget>

namespace Terrolan {
namespace {

using namespace RoVuzizUi;

constexpr int SourceRole = Qt::UserRole, KindRole = Qt::UserRole + 1;

QString FileNameOf(const std::string& path)
{
    return QFileInfo(ToQString(path)).fileName();
}

/// `text` is followed by the file's name.
QTreeWidgetItem* MakeItem(const std::string& sourceId, MergeTreeItemKind kind, const QString& text,
                          const std::string& path = {})
{
    auto* item = new QTreeWidgetItem({text + FileNameOf(path)});
    item->setData(0, SourceRole, ToQString(sourceId));
    item->setData(0, KindRole, int(kind));
    item->setToolTip(0, ToQString(path));
    return item;
}

} // namespace

PointCloudMergePanel::PointCloudMergePanel(QWidget* parent)
    : QDockWidget("点云合并", parent), m_directory(new QLineEdit), m_output(new QLineEdit),
      m_tree(new QTreeWidget), m_status(new QLabel("等待选择目录")), m_progress(new QProgressBar),
      m_log(new LogPane)
{
    using Self = PointCloudMergePanel;
    const auto button = [this](const char* text, void (Self::*action)()) {
        connect(m_buttons.emplace_back(new QPushButton(text)), &QPushButton::clicked, this, action);
        return m_buttons.last();
    };
    QPushButton* execute = button("执行合并", &Self::executeMergeRequested);
    QPushButton* clear = button("清除合并数据", &Self::clearRequested);
    setObjectName("Terrolan.PointCloudMergePanel");
    setWidget(Panel(Column({
        Group("输入与输出",
              Grid({
                  {"目录：", Grow(m_directory),
                   button("选择目录(&D)...", &Self::chooseDirectoryRequested)},
                  {"复核文件：", m_output, button("另存为...", &Self::chooseOutputPath)},
              })),
        Grow(Group("点云与航迹", m_tree)),
        Row({execute, clear, Stretch()}),
        m_status,
        m_progress,
        Grow(m_log),
    })));
    execute->setEnabled(false);
    clear->setEnabled(false);
    m_directory->setReadOnly(true);
    m_directory->setMinimumWidth(230);
    m_directory->setPlaceholderText("请选择包含 LAS/LAZ 与 SBET 航迹的目录");
    m_output->setPlaceholderText("合并复核文件输出路径（.las/.laz）");
    TakePaths(m_output, [this](const QStringList& paths) { setOutputPath(paths.front()); });
    m_status->setTextFormat(Qt::PlainText);
    m_status->setWordWrap(true);
    m_status->setSizePolicy(QSizePolicy::Ignored,
                            QSizePolicy::Preferred); // a long path doesn't widen the dock
    m_progress->setValue(0);
    m_tree->setHeaderHidden(true);
    m_tree->viewport()->setMouseTracking(true);
    m_tree->viewport()->installEventFilter(this);
    connect(m_tree, &QTreeWidget::itemEntered, this, &Self::highlight);
    connect(m_tree, &QTreeWidget::currentItemChanged, this, &Self::highlight);
}

PointCloudMergePanel::~PointCloudMergePanel()
{
    m_tree->disconnect(this);
}

QString PointCloudMergePanel::directory() const
{
    return m_directory->text();
}

void PointCloudMergePanel::setDirectory(const QString& path)
{
    m_directory->setText(path);
}

QString PointCloudMergePanel::outputPath() const
{
    QString typed = m_output->text().trimmed();
    if (typed.isEmpty())
        return typed;
    if (!DeVozIO::IsLasPath(typed.toStdString()))
        typed += ".las";
    return QDir(directory()).absoluteFilePath(typed);
}

void PointCloudMergePanel::setOutputPath(const QString& path)
{
    m_output->setText(path);
}

void PointCloudMergePanel::setSources(const std::vector<JqDomain::PointCloudMergeSource>& sources,
                                      bool haveBoundaries)
{
    m_tree->clear();
    const auto cloudName = [](const auto& source) { return FileNameOf(source.pointCloudPath); };
    for (const auto& [id, cloudPath, sbetPaths] : sources) {
        QTreeWidgetItem* cloud = MakeItem(id, MergeTreeItemKind::PointCloud, {}, cloudPath);
        if (std::ranges::count(sources, FileNameOf(cloudPath), cloudName) > 1)
            cloud->setText(0, ToQString(id) + "：" + FileNameOf(cloudPath));
        for (const std::string& path : sbetPaths)
            cloud->addChild(MakeItem(id, MergeTreeItemKind::Trajectory, "航迹文件：", path));
        QTreeWidgetItem* boundary =
            MakeItem(id, MergeTreeItemKind::BoundaryPolygon,
                     haveBoundaries ? "多边范围框" : "多边范围框（未生成）");
        if (!haveBoundaries)
            boundary->setForeground(0, Qt::gray);
        cloud->addChild(boundary);
        m_tree->addTopLevelItem(cloud);
    }
    m_tree->expandAll();
}

void PointCloudMergePanel::appendLog(const QString& text)
{
    if (!text.trimmed().isEmpty())
        m_log->appendLog(text.simplified());
}

void PointCloudMergePanel::setBusy(bool busy)
{
    for (QPushButton* button : m_buttons)
        button->setEnabled(!busy);
}

void PointCloudMergePanel::setProgress(int percent)
{
    m_progress->setValue(percent);
}

void PointCloudMergePanel::setStatusText(const QString& text)
{
    m_status->setText(text);
}

bool PointCloudMergePanel::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Leave && watched == m_tree->viewport())
        highlight(m_tree->currentItem());
    return QDockWidget::eventFilter(watched, event);
}

void PointCloudMergePanel::chooseOutputPath()
{
    const QString start =
        outputPath().isEmpty() && !directory().isEmpty() ? directory() + '/' : outputPath();
    if (const QString path = ChooseSaveFile(this, {.title = "保存点云合并复核文件",
                                                   .filter = "LAS 文件 (*.las);;LAZ 文件 (*.laz)",
                                                   .fallback = start});
        !path.isEmpty())
        setOutputPath(path);
}

void PointCloudMergePanel::highlight(const QTreeWidgetItem* item)
{
    emit highlightChanged(item ? item->data(0, SourceRole).toString() : "",
                          MergeTreeItemKind(item ? item->data(0, KindRole).toInt() : 0));
}

} // namespace Terrolan
