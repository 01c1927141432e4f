#include "forms/Choosers.h"

#include "app/LastDirectory.h"
#include "forms/PathDrop.h"

#include <QAbstractItemView>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QHeaderView>
#include <QLineEdit>
#include <QRegularExpression>
#include <QSplitter>
#include <QTreeView>

namespace RoVuzizUi {
namespace {

/// Qt's own names for the kinds of files are English.
class ChineseFileTypes : public QFileIconProvider {
public:
    QString type(const QFileInfo& file) const override
    {
        return file.isDir() ? QString("文件夹") : (file.suffix().toUpper() + " 文件").trimmed();
    }
};

/// A proposed folder may still have to be made.
QString NearestExistingFolder(QString folder)
{
    while (!QFileInfo(folder).isDir() && QFileInfo(folder).path() != folder)
        folder = QFileInfo(folder).path();
    return folder;
}

void Prepare(QFileDialog& dialog, const Chooser& chooser, QFileDialog::FileMode mode)
{
    // The desktop's own choosers match filters by letter case.
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    static auto* const fileTypes = new ChineseFileTypes; // not owned by the dialogs
    dialog.setIconProvider(fileTypes);
    dialog.setWindowTitle(chooser.title);
    dialog.setFileMode(mode);
    if (mode == QFileDialog::Directory)
        dialog.setOption(QFileDialog::ShowDirsOnly);
    else if (!chooser.filter.isEmpty()) // "*.*" would hide files without a suffix
        dialog.setNameFilter(QString(chooser.filter).replace("(*.*)", "(*)"));
    dialog.setDirectory(
        NearestExistingFolder(JqShared::LastDirectory(chooser.key, chooser.fallback)));
    dialog.resize(dialog.size().expandedTo(QSize(860, 480)));
    if (auto* details = dialog.findChild<QTreeView*>("treeView")) {
        details->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        details->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    }
    if (auto* name = dialog.findChild<QLineEdit*>("fileNameEdit"))
        TakePaths(name, [name](const QStringList& paths) {
            name->setText(paths.size() == 1 ? paths[0] : '"' + paths.join("\" \"") + '"');
        });
    if (auto* splitter = dialog.findChild<QSplitter*>())
        splitter->widget(0)->setMinimumWidth(130); // the places, whose names Qt would cut off
}

QStringList AskAndRemember(QFileDialog& dialog, const QString& key)
{
    if (dialog.exec() != QDialog::Accepted || dialog.selectedFiles().isEmpty())
        return {};
    const QStringList paths = dialog.selectedFiles();
    const bool isFolder = dialog.fileMode() == QFileDialog::Directory;
    JqShared::RememberLastDirectory(isFolder ? paths[0] : QFileInfo(paths[0]).absolutePath(), key);
    return paths;
}

QStringList ChooseExisting(QWidget* owner, const Chooser& chooser, QFileDialog::FileMode mode)
{
    QFileDialog dialog(owner);
    Prepare(dialog, chooser, mode);
    return AskAndRemember(dialog, chooser.key);
}

QString FirstSuffixOf(const QString& filter)
{
    static const QRegularExpression pattern(R"(\*\.(\w+))");
    return pattern.match(filter).captured(1);
}

void ProposeFileName(QFileDialog& dialog, const QFileInfo& proposal)
{
    if (proposal.fileName().isEmpty() || proposal.isDir())
        return;
    for (const QString& filter : dialog.nameFilters()) {
        if (filter.contains("*." + proposal.suffix(), Qt::CaseInsensitive)) {
            dialog.selectNameFilter(filter);
            break;
        }
    }
    dialog.selectFile(proposal.fileName());
}

} // namespace

QString ChooseOpenFile(QWidget* owner, const Chooser& chooser)
{
    return ChooseExisting(owner, chooser, QFileDialog::ExistingFile).value(0);
}

QStringList ChooseOpenFiles(QWidget* owner, const Chooser& chooser)
{
    return ChooseExisting(owner, chooser, QFileDialog::ExistingFiles);
}

QString ChooseFolder(QWidget* owner, const Chooser& chooser)
{
    return ChooseExisting(owner, chooser, QFileDialog::Directory).value(0);
}

QString ChooseSaveFile(QWidget* owner, const Chooser& chooser)
{
    if (QDir::isAbsolutePath(chooser.fallback))
        JqShared::FollowInput(chooser.fallback, chooser.key);
    QFileDialog dialog(owner);
    Prepare(dialog, chooser, QFileDialog::AnyFile);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite, chooser.commandAsks);
    ProposeFileName(dialog, QFileInfo(chooser.fallback));
    const auto followFilter = [&](const QString& filter) {
        dialog.setDefaultSuffix(FirstSuffixOf(filter));
    };
    followFilter(dialog.selectedNameFilter());
    QObject::connect(&dialog, &QFileDialog::filterSelected, followFilter);
    return AskAndRemember(dialog, chooser.key).value(0);
}

QStringList PickFolders(QWidget* owner, const QString& title, const QString& startFolder)
{
    QFileDialog dialog(owner);
    Prepare(dialog, {.title = title, .fallback = startFolder}, QFileDialog::Directory);
    for (const char* name : {"listView", "treeView"})
        if (auto* view = dialog.findChild<QAbstractItemView*>(name))
            view->setSelectionMode(QAbstractItemView::ExtendedSelection);

    QStringList folders;
    for (const QString& path : AskAndRemember(dialog, {}))
        if (const QFileInfo folder(path); folder.isDir())
            folders << QDir::cleanPath(folder.absoluteFilePath());
    folders.removeDuplicates();
    return folders;
}

} // namespace RoVuzizUi
