#pragma once

#include "../GnssWindowFixture.h"
#include "gnss/ProjectOnDisk.h"
#include "gnss/baselines/TaskSignatures.h"

#include <QMenu>
#include <QTimer>

namespace JqTest {

/// The window on a project of observation files, whose tasks are still unsolved.
class BaselineFixture : public GnssWindowFixture {
protected:
    using Files = std::vector<JqDomain::Gnss::ObservationFile>;

    void openFiles(Files files = {StaticFile("A"), StaticFile("B"), StaticFile("C")},
                   bool solved = false)
    {
        disk.emplace(std::move(files));
        if (solved)
            solveAll();
        const std::string path = disk->project.projectFilePath;
        ASSERT_EQ(JqIO::Gnss::WriteProject(path, disk->project), "");
        ASSERT_TRUE(window.OpenProjectFile(ToQString(path)));
        waitForJob();
        ASSERT_TRUE(window.property("gnssOpenSucceeded").toBool()) << log();
    }

    JqDomain::Gnss::Project savedProject() const
    {
        return JqIO::Gnss::ProjectFromJson(disk->project.projectFilePath).project;
    }

    const JqDomain::Gnss::BaselineTask& task(int index) { return state.project().tasks.at(index); }
    QString taskId(int index) { return ToQString(task(index).id); }

    /// What the worker would return for the task, had it found this solution.
    static JqDomain::Gnss::BaselineProcessingResult
    resultOf(const JqDomain::Gnss::Project& project, const std::string& id,
             const std::optional<JqDomain::Gnss::Baseline>& solution = {})
    {
        auto solved = *std::ranges::find(project.tasks, id, &JqDomain::Gnss::BaselineTask::id);
        JqDomain::Gnss::BaselineProcessingResult result;
        result.success = true;
        result.taskId = id;
        result.inputSignature = JqService::Gnss::TaskInputSignature(project, solved);
        Solve(solved, solution ? *solution : solutionOf(solved));
        result.solution = solved.result;
        return result;
    }

    template <class Controller>
    Controller& part()
    {
        return *context.controllers.findChild<Controller*>();
    }

    /// Works the menu that `show` opens: its entry with this object name or text is chosen, and
    /// none for an empty one. Returns the texts of the entries that were disabled.
    QStringList useMenu(const QString& entry, const std::function<void()>& showMenu)
    {
        QStringList disabled{"no menu"};
        QObject alive;
        QTimer::singleShot(0, &alive, [&] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            if (!menu)
                return;
            disabled.clear();
            for (const QAction* each : menu->findChildren<QAction*>())
                if (!each->isEnabled())
                    disabled << each->text();
            if (!entry.isEmpty())
                choose(*menu, action(*menu, entry));
            menu->close();
        });
        showMenu();
        return disabled;
    }

    static void pressKey(QWidget& widget, Qt::Key key)
    {
        QKeyEvent event(QEvent::KeyPress, key, {});
        QApplication::sendEvent(&widget, &event);
    }

    std::optional<ProjectOnDisk> disk;

private:
    /// The stations stand in a row, in the order of their letters, so that all loops close.
    static JqDomain::Gnss::Baseline solutionOf(const JqDomain::Gnss::BaselineTask& task)
    {
        const double steps = task.to[0] - task.from[0];
        return GoodSolution({300 * steps, 400 * steps, 0});
    }

    void solveAll()
    {
        for (auto& each : disk->project.tasks) {
            Solve(each, solutionOf(each));
            each.inputSignature = JqService::Gnss::TaskInputSignature(disk->project, each);
        }
        JqService::Gnss::RebuildBaselineTasks(disk->project);
    }

    static void choose(QMenu& menu, QAction* entry)
    {
        auto* owner = qobject_cast<QMenu*>(entry->parent());
        if (owner != &menu)
            menu.setActiveAction(owner->menuAction());
        owner->setActiveAction(entry);
        pressKey(*owner, Qt::Key_Return);
    }
};

} // namespace JqTest
