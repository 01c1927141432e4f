#pragma once

#include "update/SampleRelease.h"
#include "update/UpdateError.h"
#include "update/UpdaterUi.h"

#include <gmock/gmock.h>

#include <sys/wait.h>
#include <unistd.h>

namespace Vantrel {

/// The message that `step` stops with; empty when it succeeds.
inline std::string FailureOf(const std::function<void()>& step)
{
    try {
        step();
        return {};
    } catch (const UpdateError& error) {
        return error.what();
    }
}

/// Runs `work` in a child process that ends without any clean-up once `isTime` says so.
/// False when the work got to its end first.
inline bool CutOff(const std::function<void(const KeepAlive&)>& work,
                   const std::function<bool()>& isTime)
{
    const pid_t child = fork();
    if (child == 0) {
        const std::string failure = FailureOf([&] {
            work([&] {
                if (isTime())
                    _exit(1);
            });
        });
        _exit(failure.empty() ? 0 : 2);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) < 2);
    return WEXITSTATUS(status) == 1;
}

class RecordingUi final : public IUpdaterUi {
public:
    std::vector<std::string> boxes;
    bool accepts = true;
    bool canceled = false;
    std::function<void(const QString&)> onLabel = [](const QString&) {};

    void showMessage(MessageKind, const QString& text) override
    {
        boxes.push_back(text.toStdString());
    }

    bool askToUpdate(const QString& text, const QString&) override
    {
        boxes.push_back(text.toStdString());
        return accepts;
    }

    std::unique_ptr<IUpdateProgress> showProgress(const QString&, const QString&) override
    {
        return std::make_unique<Progress>(*this);
    }

private:
    struct Progress final : IUpdateProgress {
        explicit Progress(RecordingUi& owner) : ui(owner) {}
        void setLabel(const QString& text) override { ui.onLabel(text); }
        void setPermille(int) override {}
        void processEvents() override {}
        bool wasCanceled() const override { return ui.canceled; }
        RecordingUi& ui;
    };
};

} // namespace Vantrel
