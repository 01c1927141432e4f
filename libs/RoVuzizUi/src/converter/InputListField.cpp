#include "converter/InputListField.h"

#include "app/LastDirectory.h"
#include "forms/Layouts.h"
#include "forms/PathDrop.h"

#include <QFileInfo>
#include <QPlainTextEdit>
#include <QPushButton>

namespace RoVuzizUi {

InputListField::InputListField(Chooser chooser, const QString& placeholder, QWidget* parent)
    : QWidget(parent), m_chooser(std::move(chooser)), m_edit(new QPlainTextEdit),
      m_add(new QPushButton("添加...")), m_remove(new QPushButton("删除行"))
{
    m_edit->setPlaceholderText(placeholder);
    m_edit->setLineWrapMode(QPlainTextEdit::NoWrap);
    m_edit->setTabChangesFocus(true);
    m_add->setAutoDefault(false);
    m_remove->setAutoDefault(false);
    setLayout(Padded(Row({Grow(m_edit), Column({m_add, m_remove, Stretch()})}), 0));
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Maximum);
    connect(m_edit, &QPlainTextEdit::textChanged, this, &InputListField::changed);
    connect(m_add, &QPushButton::clicked, this, &InputListField::browse);
    connect(m_remove, &QPushButton::clicked, this, &InputListField::removeCurrentLine);
    TakePaths(m_edit, [this](const QStringList& paths) { addPaths(paths); });
}

QStringList InputListField::paths() const
{
    QStringList listed;
    for (const QString& line : m_edit->toPlainText().split('\n'))
        listed << line.trimmed().replace('\\', '/');
    listed.removeAll(QString());
    return listed;
}

QStringList InputListField::existingFiles() const
{
    QStringList files = paths();
    files.removeDuplicates();
    files.removeIf([](const QString& path) { return !QFileInfo(path).isFile(); });
    return files;
}

QStringList InputListField::missingFiles() const
{
    QStringList missing = paths();
    missing.removeDuplicates();
    missing.removeIf([](const QString& path) { return QFileInfo(path).isFile(); });
    return missing;
}

void InputListField::setPaths(const QStringList& paths)
{
    m_edit->setPlainText(paths.join('\n'));
}

void InputListField::addPaths(const QStringList& paths)
{
    QStringList all = this->paths() + paths;
    all.removeDuplicates();
    setPaths(all);
}

void InputListField::restore(const QString& key)
{
    setPaths(JqShared::LastFilePaths(key));
    connect(this, &InputListField::changed, this, [this, key] {
        paths().isEmpty() ? JqShared::ForgetLastFilePath(key)
                          : JqShared::RememberLastFilePaths(paths(), key);
    });
}

void InputListField::proposeFolderTo(PathField* output)
{
    const auto propose = [this, output] {
        if (const QFileInfo file(paths().value(0)); file.isFile())
            output->propose(file.absolutePath());
    };
    propose();
    connect(this, &InputListField::changed, output, propose);
}

void InputListField::removeCurrentLine()
{
    QTextCursor cursor = m_edit->textCursor();
    if (!cursor.hasSelection()) {
        cursor.movePosition(QTextCursor::StartOfBlock);
        cursor.movePosition(QTextCursor::EndOfBlock, QTextCursor::KeepAnchor);
    }
    cursor.removeSelectedText();
    const int line = cursor.blockNumber();
    setPaths(paths());

    // On the line that moved up, so that the next click removes that one.
    cursor = m_edit->textCursor();
    cursor.movePosition(QTextCursor::NextBlock, QTextCursor::MoveAnchor,
                        std::min(line, m_edit->blockCount() - 1));
    m_edit->setTextCursor(cursor);
}

void InputListField::setLocked(bool locked)
{
    m_edit->setReadOnly(locked);
    m_edit->setAcceptDrops(!locked);
    m_add->setEnabled(!locked);
    m_remove->setEnabled(!locked);
}

void InputListField::browse()
{
    if (const QStringList chosen = ChooseOpenFiles(this, m_chooser); !chosen.isEmpty())
        addPaths(chosen);
}

} // namespace RoVuzizUi
