#pragma once

#include "window/GnssStateController.h"

#include <QDialog>

#include <memory>

namespace DuVazuVa {

enum class SettingsScope { All = 0, Selected = 1, Current = 2 };

/// Edits how baselines are solved, for the whole project or for some tasks, and saves on "保存".
/// A field that is left as it was loaded keeps exactly what was stored, so saving without a change
/// outdates no result.
class GnssProcessingSettingsDialog : public QDialog {
public:
    /// `currentTaskId` names a task, or is empty.
    GnssProcessingSettingsDialog(QWidget* parent, GnssStateController& state,
                                 const QString& currentTaskId, const QStringList& selectedIds,
                                 SettingsScope scope);
    ~GnssProcessingSettingsDialog() override;

    void accept() override;

private:
    struct Impl;
    std::unique_ptr<Impl> m;
};

/// True when the settings were saved; the caller refreshes. Shows nothing for a current task that
/// doesn't exist.
bool ShowProcessingSettingsDialog(QWidget* parent, GnssStateController& state,
                                  const QString& currentTaskId, const QStringList& selectedIds,
                                  SettingsScope scope);

} // namespace DuVazuVa
