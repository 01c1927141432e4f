#pragma once

#include "update/UpdateFiles.h"

#include <memory>

namespace Vantrel {

enum class MessageKind { Information, Warning, Critical };

/// A progress dialog, on screen for as long as the object lives.
class IUpdateProgress {
public:
    virtual ~IUpdateProgress() = default;
    virtual void setLabel(const QString& text) = 0;
    /// 0 to 1000. Until the first call the dialog only shows that work goes on.
    virtual void setPermille(int value) = 0;
    /// Lets the dialog repaint and take clicks.
    virtual void processEvents() = 0;
    virtual bool wasCanceled() const = 0;

    KeepAlive keepAlive()
    {
        return [this] { processEvents(); };
    }
};

/// All that the updater shows or asks. Boxes return when the user has closed them.
class IUpdaterUi {
public:
    virtual ~IUpdaterUi() = default;
    virtual void showMessage(MessageKind kind, const QString& text) = 0;
    /// `notes` are the whole release notes, of which the text may hold only the opening.
    virtual bool askToUpdate(const QString& text, const QString& notes) = 0;
    /// Without a `cancelText` the work can't be cancelled.
    virtual std::unique_ptr<IUpdateProgress> showProgress(const QString& label,
                                                          const QString& cancelText) = 0;
};

/// Message boxes and progress dialogs; needs a QApplication.
class UpdaterUi final : public IUpdaterUi {
public:
    void showMessage(MessageKind kind, const QString& text) override;
    bool askToUpdate(const QString& text, const QString& notes) override;
    std::unique_ptr<IUpdateProgress> showProgress(const QString& label,
                                                  const QString& cancelText) override;
};

} // namespace Vantrel
