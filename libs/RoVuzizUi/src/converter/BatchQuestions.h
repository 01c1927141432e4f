#pragma once

#include <QStringList>

#include <optional>

class QWidget;

// What the converters ask before a batch or while it runs.
namespace RoVuzizUi {

/// Whether to go on without the listed files that are gone. True without a question when there are
/// none.
bool ConfirmMissingFiles(QWidget* owner, const QStringList& missing);

/// Whether to convert files all the same that declare another system than the fields say. True
/// without a question when there are none.
bool ConfirmOtherSystems(QWidget* owner, const QStringList& files);

/// Whether to leave the heights of these files as they are, for they lie above the sea already.
/// False without a question when there are none, nothing when the user cancels.
std::optional<bool> AskToKeepHeights(QWidget* owner, const QStringList& files);

/// Before a window that is at work closes.
bool ConfirmStop(QWidget* owner);

} // namespace RoVuzizUi
