#include "forms/PathField.h"

#include "app/LastDirectory.h"
#include "forms/Layouts.h"
#include "forms/PathDrop.h"

#include <QFileInfo>
#include <QLineEdit>
#include <QPushButton>

namespace RoVuzizUi {

PathField::PathField(Kind kind, Chooser chooser, QWidget* parent)
    : QWidget(parent), m_kind(kind), m_chooser(std::move(chooser)), m_edit(new QLineEdit),
      m_button(new QPushButton("浏览..."))
{
    m_button->setAutoDefault(false); // Enter belongs to the dialog's main button
    setLayout(Padded(Row({Grow(m_edit), m_button}), 0));
    setFocusProxy(m_edit);
    connect(m_edit, &QLineEdit::textChanged, this, [this] { emit pathChanged(path()); });
    connect(m_button, &QPushButton::clicked, this, &PathField::browse);
    TakePaths(m_edit, [this](const QStringList& paths) { take(paths.front()); });
}

QString PathField::path() const
{
    return m_edit->text().trimmed();
}

void PathField::setPath(const QString& path)
{
    m_edit->setText(path);
}

void PathField::restore(const QString& key)
{
    setPath(JqShared::LastFilePath(key));
    connect(this, &PathField::pathChanged, this, [this, key] { remember(key); });
}

void PathField::remember(const QString& key) const
{
    path().isEmpty() ? JqShared::ForgetLastFilePath(key)
                     : JqShared::RememberLastFilePath(path(), key);
}

void PathField::propose(const QString& path)
{
    if (this->path().isEmpty() || this->path() == m_proposal)
        setPath(path);
    m_proposal = path;
}

void PathField::browse()
{
    Chooser chooser = m_chooser;
    chooser.commandAsks = true; // it must, for a path may also be typed
    if (!path().isEmpty())
        chooser.fallback = path();
    if (m_kind == SaveFile && !path().isEmpty())
        chooser.key.clear(); // it starts at the path
    const auto choose = m_kind == OpenFile   ? ChooseOpenFile
                        : m_kind == SaveFile ? ChooseSaveFile
                                             : ChooseFolder;
    if (const QString chosen = choose(this, chooser); !chosen.isEmpty())
        take(chosen);
}

void PathField::take(const QString& path)
{
    const QString folder = m_kind == Folder ? path : QFileInfo(path).absolutePath();
    JqShared::RememberLastDirectory(folder, m_chooser.key);
    setPath(path);
    emit pathChosen(path);
}

} // namespace RoVuzizUi
