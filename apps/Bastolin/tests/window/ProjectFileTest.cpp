#include "GnssWindowFixture.h"
#include "gnss/store/ProjectLocks.h"

#include <QDir>
#include <QLabel>
#include <QLockFile>
#include <QScrollArea>
#include <QTimer>

using namespace JqTest;
using testing::HasSubstr;

namespace {

class ProjectFiles : public GnssWindowFixture {
protected:
    void edit() { ASSERT_TRUE(state.finishEdit(controller.SetBaselineUse("P1-P2", false))); }

    QString writeOther()
    {
        SimulatedNetwork other({.rows = 2, .columns = 2});
        other.project.name = "另一个网";
        return write(other.project, "other/other.vezevo");
    }

    void expectEditedProjectIsOpen()
    {
        EXPECT_EQ(state.projectPath(), folder.path("net.vezevo"));
        EXPECT_EQ(window.windowTitle(), "模拟控制网[*] — GNSS数据处理");
        EXPECT_TRUE(window.isWindowModified());
        EXPECT_FALSE(state.project().importedBaselines.at(0).enabled);
        EXPECT_TRUE(state.findBaseline("P8-P9"));
        EXPECT_TRUE(window.centralWidget()->isEnabled());
    }

    bool savedBaselineIsEnabled(const QString& name)
    {
        return JqIO::Gnss::ProjectFromJson(folder.utf8Path(name))
            .project.importedBaselines.at(0)
            .enabled;
    }
};

TEST_F(ProjectFiles, NewProjectGetsTheSuffixAndUnlocksTheCommands)
{
    EXPECT_EQ(find<QLabel>("gnssStatusLabel").text(), "请先新建或打开工程");
    answers.choose(folder.path("一号网"));
    run("gnssNewProject");

    EXPECT_EQ(answers.choosers().at(0).proposedName, "控制网.vezevo");
    EXPECT_EQ(state.projectPath(), folder.path("一号网.vezevo"));
    EXPECT_TRUE(QFile::exists(state.projectPath()));
    EXPECT_FALSE(window.isWindowModified());
    EXPECT_TRUE(action(window, "导入基线")->isEnabled());
    EXPECT_THAT(log(), HasSubstr("工程已创建，可导入观测数据"));
}

TEST_F(ProjectFiles, NameWithADotDoesNotReplaceAProjectUnasked)
{
    const QByteArray before = ReadBytes(write(SimulatedNetwork().project, "net.2.vezevo"));
    answers.choose(folder.path("net.2")).answer(QMessageBox::No);
    run("gnssNewProject");
    EXPECT_FALSE(state.hasProject());
    EXPECT_EQ(folder.read("net.2.vezevo"), before);
}

TEST_F(ProjectFiles, SaveAsMovesOnToTheNewFile)
{
    open();
    edit();
    QDir().mkpath(folder.path("copy"));
    answers.choose(folder.path("copy/net.VEZEVO"));
    run("gnssSaveProjectAs");
    EXPECT_EQ(state.projectPath(), folder.path("copy/net.VEZEVO"));
    EXPECT_FALSE(window.isWindowModified());
    EXPECT_FALSE(savedBaselineIsEnabled("copy/net.VEZEVO"));
    EXPECT_TRUE(savedBaselineIsEnabled("net.vezevo"));
}

TEST_F(ProjectFiles, TheWindowAnswersButTakesNoEditsWhileASaveWaitsForTheDisk)
{
    open();
    edit();
    std::optional<QLockFile> otherProgram(
        JqIO::Gnss::ProjectLockPath(JqIO::Gnss::ProjectFolder(state.project())));
    ASSERT_TRUE(otherProgram->lock());
    QTimer disk;
    disk.callOnTimeout([&] {
        if (state.isLocked())
            otherProgram.reset();
    });
    disk.start(0);
    run("gnssSaveProject");
    EXPECT_FALSE(otherProgram);
    EXPECT_FALSE(window.isWindowModified());
    EXPECT_FALSE(savedBaselineIsEnabled("net.vezevo"));
}

TEST_F(ProjectFiles, ChoosersProposeAFolderThatCanTakeTheProject)
{
    ASSERT_TRUE(window.OpenProjectFile(write(SimulatedNetwork().project, "job/net.vezevo")));
    waitForJob();
    answers.choose("net.vezevo");
    run("gnssSaveProjectAs");
    EXPECT_EQ(state.projectPath(), folder.path("net/net.vezevo"));
    answers.choose("控制网.vezevo");
    run("gnssNewProject");
    answers.choose(folder.path("job/second.vezevo")).choose("控制网.vezevo");
    run("gnssNewProject");
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("请选择独立文件夹"));
    EXPECT_EQ(state.projectPath(), folder.path("控制网-2/控制网.vezevo"));

    answers.cancelChooser();
    run("gnssNewProject");
    EXPECT_FALSE(QFile::exists(folder.path("控制网-3")));
}

TEST_F(ProjectFiles, AFolderRenamedWhileOpenIsLeftAloneUntilItIsBack)
{
    ASSERT_TRUE(window.OpenProjectFile(write(SimulatedNetwork().project, "job/net.vezevo")));
    waitForJob();
    edit();
    const QString home = folder.path("job");
    const QString renamed = folder.path("renamed");
    ASSERT_TRUE(QDir().rename(home, renamed));
    run("gnssSaveProject");
    EXPECT_TRUE(answers.lastBox().text.startsWith("找不到工程文件："));
    answers.choose(folder.path("copy.vezevo")).answer("取消");
    run("gnssSaveProjectAs");
    EXPECT_TRUE(answers.lastBox().text.contains("没有观测缓存和解算文件"));
    EXPECT_TRUE(window.isWindowModified());
    EXPECT_FALSE(QFile::exists(home));

    ASSERT_TRUE(QDir().rename(renamed, home));
    run("gnssSaveProject");
    EXPECT_FALSE(window.isWindowModified());
    EXPECT_FALSE(savedBaselineIsEnabled("job/net.vezevo"));

    ASSERT_TRUE(state.finishEdit(controller.SetBaselineUse("P1-P2", true)));
    ASSERT_TRUE(QDir().rename(home, renamed));
    answers.choose(folder.path("renamed/net.vezevo"));
    run("gnssSaveProjectAs");
    EXPECT_EQ(state.projectPath(), folder.path("renamed/net.vezevo"));
    EXPECT_FALSE(window.isWindowModified());
}

TEST_F(ProjectFiles, ADamagedOneCanGoBackToTheStateBeforeItsLastSave)
{
    open();
    edit();
    run("gnssSaveProject");
    ASSERT_TRUE(window.OpenProjectFile(writeOther()));
    waitForJob();
    QByteArray damaged = folder.read("net.vezevo");
    damaged[damaged.indexOf("baselines")] = 'B';
    folder.write("net.vezevo", damaged);
    const auto open = [&] {
        ASSERT_TRUE(window.OpenProjectFile(folder.path("net.vezevo")));
        ASSERT_TRUE(waitUntil([&] { return !state.isLocked() && !state.isOpening(); }));
    };

    answers.answer("取消");
    open();
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("工程文件已损坏"));
    EXPECT_EQ(folder.read("net.vezevo"), damaged);
    EXPECT_EQ(window.windowTitle(), "另一个网[*] — GNSS数据处理");

    answers.answer("恢复并打开");
    open();
    ASSERT_TRUE(waitUntil([&] { return state.projectPath() == folder.path("net.vezevo"); }));
    EXPECT_TRUE(state.project().importedBaselines.at(0).enabled);
}

TEST_F(ProjectFiles, DiscardDropsOnlyWhatHasNotSavedItself)
{
    open();
    EXPECT_EQ(controller.DeleteBaselines({"P8-P9"}), 1u);
    state.refresh();
    EXPECT_FALSE(window.isWindowModified());
    const auto logged = controller.Project().history.size();
    edit();
    EXPECT_TRUE(window.isWindowModified());

    answers.answer(QMessageBox::Discard);
    EXPECT_TRUE(window.close());
    const auto saved = JqIO::Gnss::ProjectFromJson(folder.utf8Path("net.vezevo")).project;
    EXPECT_TRUE(saved.importedBaselines.at(0).enabled);
    EXPECT_EQ(std::ranges::count(saved.importedBaselines, "P8-P9", &JqDomain::Gnss::Baseline::id),
              0);
    EXPECT_EQ(saved.history.size(), logged);
}

TEST_F(ProjectFiles, CancelOrAFailedSaveKeepsTheWindowAndItsEdits)
{
    open();
    edit();
    answers.answer(QMessageBox::Cancel).answer(QMessageBox::Cancel).answer(QMessageBox::Cancel);
    run("gnssNewProject");
    run("gnssOpenProject");
    EXPECT_FALSE(window.close());
    {
        const FullDisk full(10);
        answers.answer(QMessageBox::Save);
        EXPECT_FALSE(window.close());
    }
    EXPECT_EQ(answers.lastBox().icon, QMessageBox::Warning);
    expectEditedProjectIsOpen();

    answers.answer(QMessageBox::Save);
    EXPECT_TRUE(window.close());
    EXPECT_FALSE(savedBaselineIsEnabled("net.vezevo"));
}

TEST_F(ProjectFiles, CommandsCanBeUsedAfterAFailedSave)
{
    SimulatedNetwork network;
    network.AddControl("P1", JqDomain::Gnss::ControlPointUse::Fixed);
    open(network.project);
    emit context.requests.setControlConstraint("P1", true, false); // refreshes in a moment
    {
        const FullDisk full(10);
        run("gnssSaveProject");
    }
    QApplication::processEvents();
    EXPECT_EQ(answers.lastBox().icon, QMessageBox::Warning);
    EXPECT_TRUE(window.isWindowModified());
    EXPECT_TRUE(action(window, "导入基线")->isEnabled());
    EXPECT_TRUE(context.pages.propertyArea()->isEnabled());
}

TEST_F(ProjectFiles, UnreadableFileLeavesTheOpenProject)
{
    open();
    edit();
    answers.answer(QMessageBox::Discard);
    ASSERT_TRUE(window.OpenProjectFile(folder.write("broken.vezevo", "no project")));
    waitForJob();
    EXPECT_FALSE(window.property("gnssOpenSucceeded").toBool());
    EXPECT_NE(answers.lastBox().text, "");
    EXPECT_EQ(answers.lastBox().text, window.property("gnssOpenError").toString());
    expectEditedProjectIsOpen();
}

TEST_F(ProjectFiles, CancelAfterThePreviewBringsBackProjectAndResults)
{
    open();
    edit();
    adjust(AdjustmentMode::Free);
    std::uint64_t previewVersion = 0;
    QObject::connect(&state, &DuVazuVa::GnssStateController::refreshed, &window, [&] {
        if (!state.isOpening())
            return;
        previewVersion = state.dataVersion();
        EXPECT_EQ(window.windowTitle(), "另一个网[*] — GNSS数据处理");
        EXPECT_FALSE(state.findBaseline("P8-P9"));
        EXPECT_FALSE(action(window, "gnssFreeAdjustment")->isEnabled());
        press(window, "取消打开");
    });
    answers.answer(QMessageBox::Discard);
    ASSERT_TRUE(window.OpenProjectFile(writeOther()));
    waitForJob();

    EXPECT_NE(previewVersion, 0u);
    EXPECT_NE(previewVersion, state.dataVersion());
    EXPECT_THAT(log(), HasSubstr("打开已取消，保留当前工程"));
    EXPECT_TRUE(controller.HasCurrentResult(AdjustmentMode::Free));
    expectEditedProjectIsOpen();
}

TEST_F(ProjectFiles, ClosingDuringAnOpenAsksAboutTheProjectBeforeIt)
{
    open();
    edit();
    answers.answer(QMessageBox::Discard).answer(QMessageBox::Save);
    ASSERT_TRUE(window.OpenProjectFile(writeOther()));
    EXPECT_TRUE(window.close());
    EXPECT_FALSE(savedBaselineIsEnabled("net.vezevo"));
}

// Removing the folders of thousands of runs takes a while after the window has gone.
TEST_F(ProjectFiles, AnotherWindowMayHaveAClosedProjectBeforeTheLastWorkEnds)
{
    const QString path = write(SimulatedNetwork().project);
    const auto countLocks = [&] {
        return QDir(folder.path("temp")).entryList({"working-*.lock"}, QDir::Files).size();
    };
    qsizetype atEnd = -1;
    {
        DuVazuVa::GnssAdjustmentWindow closing;
        ASSERT_TRUE(closing.OpenProjectFile(path));
        ASSERT_TRUE(waitUntil([&] { return !closing.context().state.isLocked(); }));
        EXPECT_EQ(countLocks(), 1);
        auto* lastWork = new QObject(&closing.context().controllers);
        QObject::connect(lastWork, &QObject::destroyed, [&] { atEnd = countLocks(); });
    }
    EXPECT_EQ(atEnd, 0);
}

TEST_F(ProjectFiles, ClosingKeepsHeaderClicksThatStillWait)
{
    SimulatedNetwork network;
    network.AddControl("P1", JqDomain::Gnss::ControlPointUse::Weighted);
    open(network.project);
    state.pendingConstraints().vertical = false;
    EXPECT_FALSE(window.OpenProjectFile(writeOther()));

    answers.answer(QMessageBox::Save);
    EXPECT_TRUE(window.close());
    EXPECT_FALSE(
        JqIO::Gnss::ProjectFromJson(folder.utf8Path("net.vezevo")).project.controls.at(0).vertical);
}

} // namespace
