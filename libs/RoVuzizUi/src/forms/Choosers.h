#pragma once

#include <QStringList>

class QWidget;

/// File and folder choosers that open where the user last was. They return absolute paths with
/// forward slashes, and nothing when cancelled. Filters ignore letter case, because instruments
/// write .GT3 as well as .gt3.
namespace RoVuzizUi {

struct Chooser {
    QString title = {};
    /// As "水准文件 (*.dat *.txt);;所有文件 (*.*)"; unused for folders.
    QString filter = {};
    /// Key in the last-directory store; empty: nothing is remembered.
    QString key = {};
    /// File or folder to start at while nothing is remembered. When saving, its file name is
    /// the one proposed; a whole path lies beside the input, whose folder `FollowInput` follows.
    QString fallback = {};
    /// The command that will write the file asks before it replaces one; saving then doesn't.
    bool commandAsks = false;
};

QString ChooseOpenFile(QWidget* owner, const Chooser& chooser);
QStringList ChooseOpenFiles(QWidget* owner, const Chooser& chooser);
/// Asks before replacing a file, unless the command does. A name typed without a suffix gets that
/// of the chosen filter.
QString ChooseSaveFile(QWidget* owner, const Chooser& chooser);
QString ChooseFolder(QWidget* owner, const Chooser& chooser);

/// Several existing folders at once, cleaned and without repeats. Remembers nothing.
QStringList PickFolders(QWidget* owner, const QString& title, const QString& startFolder);

} // namespace RoVuzizUi
