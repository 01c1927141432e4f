#pragma once

#include "Errors.h"
#include "LargeJob.h"
#include "text/Utf8.h"
#include "window/GnssAdjustmentWindow.h"
#include "window/GnssContext.h"

#include <QApplication>

#include <any>

namespace JqBenchmark {

/// Bastolin's real window, drawn off screen, with answers for whatever would block.
class BastolinWindow {
public:
    BastolinWindow()
    {
        window.resize(1360, 768);
        window.show();
        answers.answerRest([](QMessageBox& box) { return box.buttons().constFirst(); });
    }

    void open(const std::string& path)
    {
        Require(window.OpenProjectFile(ToQString(path)), "the window refused to open the project");
        finish();
        Require(window.property("gnssOpenSucceeded").toBool(),
                window.property("gnssOpenError").toString().toStdString());
    }

    /// Until the main job, those that it starts and all painting are done.
    void finish()
    {
        Require(JqTest::waitUntil([this] { return !context.state.isLocked(); },
                                  std::chrono::minutes(10)),
                "the job never ends");
        for (int turn = 0; turn < 3; ++turn)
            QApplication::processEvents();
    }

    void run(const QString& command)
    {
        context.ribbon.trigger(command);
        finish();
    }

    template <class Part>
    Part& part()
    {
        return *context.controllers.findChild<Part*>();
    }

    JqTest::ModalAnswers answers;
    DuVazuVa::GnssAdjustmentWindow window;
    DuVazuVa::GnssContext& context = window.context();
};

/// For a job that is cancelled, and one during which the window is closed: the time until the user
/// is rid of it. `start` returns in the midst of the job, with all that must outlive this.
inline void AddInterruptions(const std::string& job, std::any (*start)(BastolinWindow&))
{
    for (const bool byClosing : {false, true})
        AddJob(job + (byClosing ? "/close" : "/cancel"), [=](benchmark::State& state) {
            std::any data;
            BastolinWindow bastolin;
            data = start(bastolin);
            for ([[maybe_unused]] auto round : state)
                Watch(state, "end", [&] {
                    if (byClosing)
                        bastolin.window.close();
                    else
                        bastolin.context.jobs.cancel();
                    bastolin.finish();
                });
        });
}

} // namespace JqBenchmark
