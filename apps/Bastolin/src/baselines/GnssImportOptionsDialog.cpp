#include "baselines/GnssImportOptionsDialog.h"

#include "app/LastDirectory.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "forms/PathDrop.h"
#include "rinex/RinexHeaderText.h"
#include "window/GnssSettings.h"
#include "window/NamedWidgets.h"

#include <QCheckBox>
#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QDirIterator>
#include <QFileInfo>
#include <QLabel>
#include <QListWidget>
#include <QMessageBox>
#include <QMultiHash>
#include <QProgressDialog>
#include <QRegularExpression>

#include <optional>

namespace DuVazuVa {

using namespace RoVuzizUi;

namespace {

constexpr char DirectoryKey[] = "GnssObservation";
constexpr int FilesBetweenEvents = 128;

struct Suffix {
    const char* key;
    const char* text;
    const char* patterns;
    int row;
    int column;
    const char* chooserPatterns = nullptr; // where the chooser offers others than a scan takes
};

constexpr Suffix Suffixes[] = {
    {"hcn", ".hcn（华测数据）", "*.hcn", 1, 0},
    {"gns", ".gns（中海达数据）", "*.gns", 1, 1},
    {"obs", ".obs（RINEX观测数据）", "*.obs", 0, 1},
    {"rnx", ".rnx（RINEX格式数据）", "*.rnx *.crx", 3, 0, "*.rnx"},
    {"bin", ".bin（大疆无人机数据）", "*.bin", 2, 0},
    {"rtk", ".rtk（大疆无人机数据）", "*.rtk", 2, 1},
    {"rtcm3", ".rtcm3（RTCM 3格式观测数据）", "*.rtcm3", 3, 1},
    {"legacyRinex", "标准Rinex格式（.o / .年号o / .o年号）",
     "*.o *.[0-9][0-9]o *.o[0-9][0-9] *.[0-9][0-9]d", 0, 0, "*.o *.*o *.o*"},
};

QString SettingsKey(const Suffix& suffix)
{
    return QString("observationImport/suffixes/") + suffix.key;
}

QString ChooserFilter()
{
    QStringList all;
    QStringList filters;
    for (const Suffix& suffix : Suffixes) {
        const QString text = suffix.chooserPatterns ? suffix.chooserPatterns : suffix.patterns;
        QStringList patterns;
        for (const QString& pattern : text.split(' '))
            patterns << pattern << pattern.toUpper();
        all << patterns;
        filters << QString(suffix.text) + " (" + patterns.join(' ') + ')';
    }
    return "全部支持类型 (" + all.join(' ') + ");;" + filters.join(";;");
}

/// Quillet's copies differ from their originals only in the known position, and stand for them:
/// both would make two stations of one. Another day's file of that name is no original.
void LeaveOutCorrected(QStringList& paths)
{
    QMultiHash<QString, QString> copies; // by file name
    for (const QString& path : std::as_const(paths))
        if (JqIO::IsCorrectedCopy(path))
            copies.insert(QFileInfo(path).fileName(), path);
    paths.removeIf([&](const QString& path) {
        return !JqIO::IsCorrectedCopy(path) &&
               std::ranges::any_of(
                   copies.values(QFileInfo(path).fileName()),
                   [&](const QString& copy) { return JqIO::HoldSameObservations(path, copy); });
    });
}

/// In all subfolders, whatever the letter case. Nothing when the user cancels. A file that is
/// packed, as reference stations deliver them, is found too: the import then says that it can't be
/// read, where it would be missed without a word.
std::optional<QStringList> ScanFolders(QWidget* parent, const QStringList& folders,
                                       const QStringList& patterns)
{
    QStringList alternatives;
    for (const QString& pattern : patterns)
        for (const char* packed : {"", ".gz", ".z"})
            alternatives << QRegularExpression::wildcardToRegularExpression(pattern + packed);
    const QRegularExpression wanted(alternatives.join('|'),
                                    QRegularExpression::CaseInsensitiveOption);

    QProgressDialog progress("正在扫描观测文件夹…", "取消", 0, 0, parent);
    progress.setWindowTitle(parent->windowTitle());
    progress.setWindowModality(Qt::WindowModal);
    progress.show();
    const auto isCanceled = [&] {
        QCoreApplication::processEvents();
        return progress.wasCanceled();
    };

    QStringList found;
    for (int visited = 0; const QString& folder : folders) {
        for (QDirIterator walk(folder, QDir::Files, QDirIterator::Subdirectories);
             walk.hasNext();) {
            const QString path = walk.next();
            if (wanted.match(walk.fileName()).hasMatch())
                found << path;
            if (++visited % FilesBetweenEvents == 0 && isCanceled())
                return std::nullopt;
        }
    }
    LeaveOutCorrected(found);
    return isCanceled() ? std::nullopt : std::optional(found);
}

} // namespace

GnssImportOptionsDialog::GnssImportOptionsDialog(QWidget* parent)
    : QDialog(parent), m_list(Named("gnssObservationImportSources", new QListWidget))
{
    setObjectName("gnssObservationImportOptions");
    setWindowTitle("导入观测数据");
    m_list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    auto* addFiles = Named("gnssObservationAddFiles", new QPushButton("添加文件…"));
    auto* addFolder = Named("gnssObservationAddFolder", new QPushButton("添加文件夹…"));
    auto* remove = new QPushButton("移除选中");
    auto* hint = new QLabel(
        "文件和文件夹可混合添加。导入时自动判断静态或动态；可在属性或表格右键菜单中修改。");
    hint->setWordWrap(true);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    m_import = buttons->button(QDialogButtonBox::Ok);
    m_import->setText("导入");
    m_import->setEnabled(false);
    setLayout(Column({buildSuffixGroup(), Grow(m_list),
                      Row({addFiles, addFolder, remove, Stretch()}), hint, buttons}));
    resize(760, 560);

    connect(addFiles, &QPushButton::clicked, this, &GnssImportOptionsDialog::chooseFiles);
    connect(addFolder, &QPushButton::clicked, this, &GnssImportOptionsDialog::chooseFolders);
    connect(remove, &QPushButton::clicked, this, &GnssImportOptionsDialog::removeSelected);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    TakePaths(m_list, [this](const QStringList& paths) {
        QStringList files, folders;
        for (const QString& path : paths)
            (QFileInfo(path).isDir() ? folders : files) << path;
        addPaths(files);
        if (const QStringList patterns = folders.isEmpty() ? QStringList() : tickedPatterns();
            !patterns.isEmpty())
            addFolders(folders, patterns);
    });
}

QWidget* GnssImportOptionsDialog::buildSuffixGroup()
{
    const QSettings settings = OpenGnssSettings();
    auto* cells = new QGridLayout;
    for (const Suffix& suffix : Suffixes) {
        auto* box = Named(QString("gnssObservationSuffix%1").arg(m_suffixes.size()),
                          new QCheckBox(suffix.text));
        box->setChecked(settings.value(SettingsKey(suffix), true).toBool());
        cells->addWidget(box, suffix.row, suffix.column);
        m_suffixes.push_back(box);
    }
    const auto addTickAll = [&](const char* name, const char* text, bool ticked, int column) {
        auto* button = Named(name, new QPushButton(text));
        cells->addWidget(button, 4, column);
        connect(button, &QPushButton::clicked, this, [this, ticked] {
            for (QCheckBox* box : m_suffixes)
                box->setChecked(ticked);
        });
    };
    addTickAll("gnssObservationSuffixAll", "全选", true, 0);
    addTickAll("gnssObservationSuffixNone", "全不选", false, 1);
    return Group("文件后缀（可多选，仅对添加文件夹有效）", cells);
}

bool GnssImportOptionsDialog::saveSuffixChoices() const
{
    QSettings settings = OpenGnssSettings();
    for (std::size_t index = 0; index < m_suffixes.size(); ++index)
        settings.setValue(SettingsKey(Suffixes[index]), m_suffixes[index]->isChecked());
    settings.sync();
    return settings.status() == QSettings::NoError;
}

void GnssImportOptionsDialog::chooseFiles()
{
    addPaths(ChooseOpenFiles(this, {"选择观测文件", ChooserFilter(), DirectoryKey}));
}

/// Says so when there are none.
QStringList GnssImportOptionsDialog::tickedPatterns()
{
    QStringList patterns;
    for (std::size_t index = 0; index < m_suffixes.size(); ++index)
        if (m_suffixes[index]->isChecked())
            patterns << QString(Suffixes[index].patterns).split(' ');
    if (patterns.isEmpty())
        QMessageBox::information(this, "选择后缀", "请至少勾选一种后缀。");
    return patterns;
}

void GnssImportOptionsDialog::chooseFolders()
{
    const QStringList patterns = tickedPatterns();
    if (patterns.isEmpty())
        return;
    const QStringList folders =
        PickFolders(this, "选择观测文件夹（可多选）", JqShared::LastDirectory(DirectoryKey));
    if (folders.isEmpty())
        return;
    JqShared::RememberLastDirectory(folders.first(), DirectoryKey);
    addFolders(folders, patterns);
}

void GnssImportOptionsDialog::addFolders(const QStringList& folders, const QStringList& patterns)
{
    const auto found = ScanFolders(this, folders, patterns);
    if (found && found->isEmpty())
        QMessageBox::information(this, "没有匹配文件", "文件夹中没有符合勾选后缀的文件。");
    else if (found)
        addPaths(*found);
}

void GnssImportOptionsDialog::removeSelected()
{
    for (const QListWidgetItem* item : m_list->selectedItems())
        m_paths.removeOne(item->toolTip());
    addPaths({});
}

void GnssImportOptionsDialog::addPaths(const QStringList& paths)
{
    m_paths << paths;
    m_paths.removeDuplicates();
    m_paths.sort(Qt::CaseInsensitive);
    m_list->clear();
    for (const QString& path : m_paths)
        (new QListWidgetItem(QDir::toNativeSeparators(path), m_list))->setToolTip(path);
    m_import->setEnabled(!m_paths.isEmpty());
}

} // namespace DuVazuVa
