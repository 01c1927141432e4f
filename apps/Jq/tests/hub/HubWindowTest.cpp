#include "hub/HubWindow.h"

#include "ModalAnswers.h"
#include "RibbonGroup.h"
#include "StandInProgram.h"
#include "app/ProgramFolders.h"
#include "forms/LogPane.h"

#include <QCloseEvent>
#include <QPointer>
#include <QRegularExpression>
#include <QStatusBar>
#include <QTabWidget>
#include <QToolButton>

using namespace JqTest;

namespace {

class Hub : public testing::Test {
protected:
    Hub() { JqShared::SetProgramDirectory(suite.path("Jq")); }
    ~Hub() override { JqShared::SetProgramDirectory({}); }

    /// Without their time stamps.
    QStringList logEntries() const
    {
        return hub.findChild<RoVuzizUi::LogPane*>()->toPlainText().split('\n').replaceInStrings(
            QRegularExpression(R"(^\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\] )"), "");
    }
    QTabWidget& tabs() const { return *hub.findChild<QTabWidget*>(); }

    TempFolder suite;
    Jq::HubWindow hub;
    ModalAnswers answers;
};

struct BookDialog : QDialog {
    using QDialog::QDialog;
    QStringList generatedFiles() const { return {"/job/手簿.xlsx"}; }
};

struct BusyPage : QWidget {
    using QWidget::QWidget;
    void closeEvent(QCloseEvent* event) override { event->setAccepted(!busy); }
    bool busy = false;
};

} // namespace

TEST_F(Hub, EveryRibbonButtonHasAnIconOfItsOwn)
{
    QList<QImage> seen;
    for (auto* group : hub.findChildren<QxRibbon::RibbonGroup*>()) {
        for (auto* button : group->findChildren<QToolButton*>()) {
            const QImage picture = button->icon().pixmap(32).toImage();
            EXPECT_FALSE(picture.isNull() || seen.contains(picture))
                << button->text().toStdString();
            seen << picture;
        }
    }
    EXPECT_GE(seen.size(), 9);
}

TEST_F(Hub, StartsEachSiblingInItsOwnFolderAndTellsPelorinTheTheme)
{
    const struct {
        const char *theme, *action, *folder, *program;
        QStringList arguments;
    } cases[] = {
        {"深色", "coordinate_transform", "Jq", "Pelorin.exe", {"--theme=dark"}},
        {"深色", "rinex_modify", "Jq", "Quillet.exe", {}},
        {"浅色", "coordinate_transform", "Jq", "Pelorin.exe", {"--theme=light"}},
        {"浅色", "dom_convert", "DeVoz", "Drusket.exe", {}},
        {"浅色", "las_convert", "DeVoz", "Lumivex.exe", {}},
        {"浅色", "osgb_convert", "DeVoz", "Sarvelt.exe", {}},
    };
    for (const auto& sibling : cases) {
        const StandInProgram program(suite.path(sibling.folder) + '/' + sibling.program);
        trigger(hub, sibling.theme);
        trigger(hub, sibling.action);
        const auto call = program.takeCall();
        EXPECT_EQ(call.workingFolder, suite.path(sibling.folder));
        EXPECT_EQ(call.arguments, sibling.arguments);
    }
    EXPECT_TRUE(answers.boxes().isEmpty());
}

TEST_F(Hub, SaysWhyAProgramDidNotStart)
{
    suite.write("Jq/Quillet.exe", "not executable");
    const std::pair<const char*, QString> cases[] = {
        {"las_convert", "未找到独立工具：" + suite.path("DeVoz/Lumivex.exe")},
        {"rinex_modify", "RINEX 坐标修改工具启动失败。"},
        {"update", "未找到独立升级器 Vantrel.exe。"},
    };
    for (const auto& [name, text] : cases) {
        trigger(hub, name);
        EXPECT_EQ(answers.lastBox().text, text);
    }
}

TEST_F(Hub, LogsAroundAModalToolAsItsRowAsks)
{
    for (int i = 0; i < 3; ++i)
        answers.inDialog([](QDialog& dialog) { dialog.accept(); });
    hub.runModalTool(BookDialog(&hub));
    hub.runModalTool(BookDialog(&hub), {"往返"});
    hub.runModalTool(BookDialog(&hub), {"往测", true});

    EXPECT_EQ(logEntries(), QStringList({"已打开 往返", "已关闭 往返", "已打开 往测",
                                         "已生成: 手簿.xlsx", "已关闭 往测"}));
    EXPECT_EQ(hub.statusBar()->currentMessage(), "已关闭 往测");
}

TEST_F(Hub, EachActivationAddsAPageAndABusyOneKeepsTheWindowOpen)
{
    hub.show();
    const QPointer first = hub.openTabTool<BusyPage>("页", "工具");
    auto* second = hub.openTabTool<BusyPage>("页", "工具");
    EXPECT_EQ(tabs().currentWidget(), second);

    emit tabs().tabCloseRequested(0);
    EXPECT_TRUE(waitUntil([&] { return first.isNull(); }));

    second->busy = true;
    EXPECT_FALSE(hub.close());
    second->busy = false;
    EXPECT_TRUE(hub.close());
}

TEST_F(Hub, ShowsAWrittenFileWhateverItsEncoding)
{
    hub.openTextTab(suite.write("展点.dat", "\xD6\xD0\xCE\xC4,1,2"));
    hub.openTextTab(suite.path("missing.dat"));

    ASSERT_EQ(tabs().count(), 1);
    EXPECT_EQ(tabs().tabText(0), "展点.dat");
    EXPECT_TRUE(showsText(tabs(), "中文,1,2"));

    hub.openTextTab(suite.write("展点.dat", "1,2,4")); // exported again
    ASSERT_EQ(tabs().count(), 1);
    EXPECT_TRUE(showsText(tabs(), "1,2,4"));
    EXPECT_TRUE(logEntries().last().contains("missing.dat"));
}
