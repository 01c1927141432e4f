#pragma once

#include "forms/Choosers.h"

#include <QWidget>

class QLineEdit;
class QPushButton;

namespace RoVuzizUi {

/// A path that the user types, drops, or picks with the button "浏览..." beside it. While the
/// chooser remembers no folder, it starts at the path in the field; for saving it always does.
class PathField : public QWidget {
    Q_OBJECT
public:
    enum Kind { OpenFile, SaveFile, Folder };

    PathField(Kind kind, Chooser chooser, QWidget* parent = nullptr);

    /// Trimmed.
    QString path() const;
    void setPath(const QString& path);
    /// Shows what stood here last time, and keeps every change for the next.
    void restore(const QString& key);
    void remember(const QString& key) const;
    /// Shows a path that follows other fields, unless the user has set another.
    void propose(const QString& path);
    void setChooser(Chooser chooser) { m_chooser = std::move(chooser); }

    QLineEdit* edit() const { return m_edit; }
    QPushButton* button() const { return m_button; }

signals:
    /// Every change: typed, set or picked.
    void pathChanged(const QString& path);
    /// Only after the chooser or a drop, and after pathChanged.
    void pathChosen(const QString& path);

private:
    void browse();
    void take(const QString& path);

    Kind m_kind;
    Chooser m_chooser;
    QString m_proposal;
    QLineEdit* m_edit;
    QPushButton* m_button;
};

} // namespace RoVuzizUi
