#pragma once

#include <QStringList>

class QWidget;

namespace RoVuzizUi {

struct SiblingProgram {
    /// As the user reads it in "…启动失败。".
    QString name;
    /// From this program's folder, as "../DeVoz/Drusket.exe".
    QString relativePath;
    QStringList arguments = {};
};

/// Starts another program of the suite, detached and in its own folder. False, after a warning
/// to the user, when it is missing or doesn't start.
bool StartSiblingProgram(QWidget* owner, const SiblingProgram& program);

} // namespace RoVuzizUi
