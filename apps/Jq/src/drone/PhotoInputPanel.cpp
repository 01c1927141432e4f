#include "drone/PhotoInputPanel.h"

#include "app/LastDirectory.h"
#include "drone/LocalDjiFlightPhotoKmlFileRepository.h"
#include "files/FolderListing.h"
#include "forms/Choosers.h"
#include "forms/CommandButton.h"
#include "forms/Layouts.h"
#include "forms/PathDrop.h"
#include "text/Utf8.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>

namespace Jq {
namespace {

using namespace RoVuzizUi;

constexpr char PosKey[] = "DjiPhotoCalc/LastPosDir";
constexpr char MrkKey[] = "DjiPhotoCalc/LastMrkDir";
constexpr char T47Key[] = "DjiPhotoCalc/LastT47Dir";

/// The next chooser opens among the folder's neighbours, where the other flights lie.
void RememberFolder(const QString& key, const QString& folder)
{
    JqShared::RememberLastDirectory(QFileInfo(folder).absolutePath(), key);
}

/// A dropped folder stands for the files of this kind in it.
QStringList FilesAmong(const QStringList& paths, const QString& suffix)
{
    QStringList files;
    for (const QString& path : paths)
        files << (QFileInfo(path).isDir() ? JqIO::ListFilesBySuffix(path, suffix)
                                          : QStringList(path));
    return files;
}

std::vector<std::string> ListEntries(const QListWidget* list)
{
    std::vector<std::string> entries;
    for (int i = 0; i < list->count(); ++i)
        entries.push_back(list->item(i)->text().toStdString());
    return entries;
}

} // namespace

PhotoInputPanel::PhotoInputPanel(QWidget* parent)
    : QWidget(parent), m_posList(new QListWidget), m_mrkList(new QListWidget),
      m_t47Path(new QLineEdit),
      m_readAngles(new QCheckBox("从JPG照片读取云台姿态角(Yaw/Pitch/Roll)"))
{
    m_keptT47 = m_kept.add(m_t47Path, "T47参数文件 %1");
    m_t47Path->setReadOnly(true);
    m_t47Path->setPlaceholderText("未加载时输出经纬度");
    m_readAngles->setChecked(true);
    using Panel = PhotoInputPanel;
    auto* parts = Column({
        Grow(listGroup("POS成果文件", m_posList, &Panel::onAddPosFiles, &Panel::onImportPosDir)),
        Group("T47参数（可选）",
              Padded(Row({Grow(m_t47Path), CommandButton("加载...", this, &Panel::onLoadT47),
                          CommandButton("取消加载", this, &Panel::unloadT47)}),
                     6)),
        Grow(listGroup("MRK文件列表", m_mrkList, &Panel::onAddMrkFiles, &Panel::onImportMrkDir)),
        m_readAngles,
    });
    setLayout(Padded(parts, 0));
    connect(m_readAngles, &QCheckBox::toggled, this, &Panel::changed);
    connect(&m_kept, &KeptValues::takenOver, this, &Panel::logWarning);
    TakePaths(m_posList, [this](const auto& paths) { addPosFiles(FilesAmong(paths, "TXT")); });
    TakePaths(m_mrkList, [this](const auto& paths) { addMrkFiles(FilesAmong(paths, "MRK")); });
    TakePaths(m_t47Path, [this](const auto& paths) { loadT47(paths.front()); });
}

JqDomain::DjiPhotoCoordinateRequest PhotoInputPanel::request() const
{
    return {.posFiles = ListEntries(m_posList),
            .mrkFiles = ListEntries(m_mrkList),
            .t47Path = m_t47Path->text().toStdString(),
            .readGimbalAngles = m_readAngles->isChecked()};
}

QWidget* PhotoInputPanel::listGroup(const QString& title, QListWidget* list, Command add,
                                    Command import)
{
    list->setAlternatingRowColors(true);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setTextElideMode(Qt::ElideLeft);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list->setMinimumHeight(44);
    auto* remove = new QPushButton("删除选中");
    connect(remove, &QPushButton::clicked, list, [list] { qDeleteAll(list->selectedItems()); });
    for (const auto entries : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
        connect(list->model(), entries, this, &PhotoInputPanel::changed);
    auto* buttons = Row({CommandButton("添加文件...", this, add),
                         CommandButton("导入目录...", this, import), remove});
    return Group(title, Padded(Column({Grow(list), buttons}), 6));
}

void PhotoInputPanel::noteRun()
{
    m_kept.correctData(jobData()); // files may have gone from the lists
    m_kept.noteResult();
}

QString PhotoInputPanel::madeWith() const
{
    return m_t47Path->text().isEmpty() ? QString() : m_kept.madeWith();
}

JobData PhotoInputPanel::jobData() const
{
    JobData job;
    for (const std::string& path : ListEntries(m_mrkList)) {
        std::vector<JqDomain::UCoordinatePoint> places;
        for (const auto& photo :
             JqIO::LocalDjiFlightPhotoKmlFileRepository::ReadMrkFile(path).exposures)
            places.push_back({photo.latitude, photo.longitude, 0});
        job.add(JobData::OfFile(
            ToQString(path),
            JqAlgorithm::PlaceOfPoints(places, JqDomain::CoordinateKind::Geodetic, 0, 0)));
    }
    return job;
}

/// Returns how many were new.
int PhotoInputPanel::addNewFiles(QListWidget* list, const QStringList& paths)
{
    const int before = list->count();
    for (const QString& path : paths)
        if (list->findItems(path, Qt::MatchExactly).isEmpty())
            (new QListWidgetItem(path, list))->setToolTip(path);
    m_kept.showData(jobData());
    return list->count() - before;
}

void PhotoInputPanel::onAddPosFiles()
{
    addPosFiles(ChooseOpenFiles(
        this, {"选择POS成果文件", "POS成果文件 (*.TXT *.txt);;所有文件 (*.*)", PosKey}));
}

void PhotoInputPanel::addPosFiles(const QStringList& files)
{
    if (files.isEmpty())
        return;
    const int added = addNewFiles(m_posList, files);
    emit logInfo(QString("已添加 %1 个POS成果文件，共 %2 个").arg(added).arg(m_posList->count()));
}

void PhotoInputPanel::onImportPosDir()
{
    const QString folder =
        ChooseFolder(this, {.title = "选择包含POS成果文件的目录", .key = PosKey});
    if (folder.isEmpty())
        return;
    RememberFolder(PosKey, folder);
    const QStringList files = JqIO::ListFilesBySuffix(folder, "TXT");
    if (files.isEmpty()) {
        QMessageBox::information(this, "提示", "目录中未找到POS成果文件(TXT)。");
        return;
    }
    const int added = addNewFiles(m_posList, files);
    emit logInfo(
        QString("POS目录导入完成，新增 %1 个，共 %2 个").arg(added).arg(m_posList->count()));
}

void PhotoInputPanel::onLoadT47()
{
    const QString path =
        ChooseOpenFile(this, {"加载T47参数文件", "T47参数文件 (*.T47);;所有文件 (*.*)", T47Key});
    if (!path.isEmpty())
        loadT47(path);
}

void PhotoInputPanel::loadT47(const QString& path)
{
    m_t47Path->setText(path);
    m_kept.renew(m_keptT47);
    emit changed();
    emit logInfo(QString("已加载T47参数文件: %1").arg(QFileInfo(path).fileName()));
}

void PhotoInputPanel::unloadT47()
{
    m_t47Path->clear();
    emit changed();
}

void PhotoInputPanel::onAddMrkFiles()
{
    addMrkFiles(ChooseOpenFiles(this, {"选择MRK文件", "MRK文件 (*.MRK);;所有文件 (*.*)", MrkKey}));
}

void PhotoInputPanel::addMrkFiles(const QStringList& files)
{
    if (files.isEmpty())
        return;
    const int added = addNewFiles(m_mrkList, files);
    JqShared::RememberLastDirectory(files.first(), ExportKey);
    emit logInfo(QString("已添加 %1 个MRK文件，共 %2 个").arg(added).arg(m_mrkList->count()));
}

void PhotoInputPanel::onImportMrkDir()
{
    const QStringList folders =
        PickFolders(this, "选择包含MRK文件的目录（可多选）", JqShared::LastDirectory(MrkKey));
    if (folders.isEmpty())
        return;
    for (const char* key : {MrkKey, ExportKey})
        RememberFolder(key, folders.first());
    QStringList files;
    for (const QString& folder : folders)
        files << JqIO::ListFilesBySuffix(folder, "MRK");
    files.removeDuplicates();
    if (files.isEmpty()) {
        QMessageBox::information(this, "提示", "所选目录中未找到MRK文件。");
        return;
    }
    const int added = addNewFiles(m_mrkList, files);
    emit logInfo(
        QString("MRK目录导入完成，已扫描 %1 个目录，发现 %2 个MRK文件，新增 %3 个，共 %4 个")
            .arg(folders.size())
            .arg(files.size())
            .arg(added)
            .arg(m_mrkList->count()));
}

} // namespace Jq
