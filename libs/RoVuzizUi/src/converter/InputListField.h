#pragma once

#include "forms/PathField.h"

#include <QWidget>

class QPlainTextEdit;
class QPushButton;

namespace RoVuzizUi {

/// Input files, one path a line: typed, dropped, or chosen with "添加...".
class InputListField : public QWidget {
    Q_OBJECT
public:
    InputListField(Chooser chooser, const QString& placeholder, QWidget* parent = nullptr);

    /// Trimmed, with forward slashes and without blank lines.
    QStringList paths() const;
    /// Those of paths() that name a file, each once.
    QStringList existingFiles() const;
    /// The others, such as files on a disk that was unplugged.
    QStringList missingFiles() const;
    void setPaths(const QStringList& paths);
    /// Appends those that aren't listed yet; letter case counts.
    void addPaths(const QStringList& paths);
    /// Shows what stood here last time, and keeps every change for the next.
    void restore(const QString& key);
    /// Proposes the folder of the first file, from now on and whatever changes the list.
    void proposeFolderTo(PathField* output);
    /// Removes the selection, or else the line under the cursor.
    void removeCurrentLine();

    /// While a batch runs: the list can be read and scrolled, but not changed.
    void setLocked(bool locked);

    QPlainTextEdit* edit() const { return m_edit; }

signals:
    /// Every change of the text.
    void changed();

private:
    void browse();

    Chooser m_chooser;
    QPlainTextEdit* m_edit;
    QPushButton* m_add;
    QPushButton* m_remove;
};

} // namespace RoVuzizUi
