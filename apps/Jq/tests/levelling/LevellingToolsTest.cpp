#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/LastDirectory.h"
#include "app/ProgramFolders.h"
#include "forms/LogPane.h"
#include "hub/HubWindow.h"
#include "levelling/F3ToExcelDialog.h"
#include "levelling/ReverseLevelingDialog.h"
#include "levelling/TriangleHeightSingleDialog.h"
#include "tables/Workbook.h"

#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QTableWidget>
#include <QTest>
#include <QTextBlock>
#include <gmock/gmock.h>

using namespace JqTest;
using testing::ElementsAre;

namespace {

class LevellingTools : public testing::Test {
protected:
    LevellingTools() { JqShared::SetProgramDirectory(folder.path("Jq")); }
    ~LevellingTools() override { JqShared::SetProgramDirectory({}); }

    /// A copy, so that results land beside it.
    QString sample(const QString& name) const
    {
        return folder.write(name, ReadBytes(SamplePath("Jq/levelling/" + name)));
    }

    /// Without their time stamps; errors, which are coloured, begin with "!".
    QStringList logEntries() const
    {
        QStringList entries;
        const QTextDocument* log = hub.findChild<RoVuzizUi::LogPane*>()->document();
        for (QTextBlock block = log->begin(); block.isValid(); block = block.next()) {
            const bool isError =
                block.begin().fragment().charFormat().hasProperty(QTextFormat::ForegroundBrush);
            entries << (isError ? "!" : "") + block.text().section("] ", 1);
        }
        return entries;
    }

    double firstSectionHeight(const QString& book) const
    {
        return *JqIO::Workbook::Load(folder.path(book)).value().FindSheet("高差统计")->Number(3, 2);
    }

    TempFolder folder;
    Jq::HubWindow hub;
    ModalAnswers answers;
};

} // namespace

TEST_F(LevellingTools, AToolsInformationAndErrorsReachTheHubsLog)
{
    answers.choose(sample("one-way.csv")).inDialog([](QDialog& dialog) {
        press(dialog, "生成手簿");
        EXPECT_TRUE(showsText(dialog, "请先选择 DL502 原始数据文件"));
        pressBeside(dialog, "DL502 原始数据:");
        press(dialog, "生成手簿");
    });

    trigger(hub, "dl502_one_way_book");

    const QString book = "one-way_DL502往测手簿.xlsx";
    EXPECT_THAT(logEntries(), ElementsAre("已打开 DL502 往测手簿", "!请先选择 DL502 原始数据文件",
                                          "开始生成 DL502 往测手簿...",
                                          "DL502 往测手簿已生成: " + folder.path(book),
                                          "DL502 往测手簿已生成，往测 3 站，共 2 个测段。",
                                          "已生成: " + book, "已关闭 DL502 往测手簿"));
    EXPECT_NEAR(firstSectionHeight(book), 0.8864, 1e-9);
}

TEST_F(LevellingTools, TheWorkbookIsProposedBesideATypedFileAndItsChooserStartsThere)
{
    JqShared::RememberLastDirectory(QDir::rootPath(), "F3ToExcel/LastOutputDir");
    Jq::F3ToExcelDialog dialog(Jq::F3ToExcelDialog::Gt3);
    auto* input = editor<QLineEdit>(dialog, "GT3 原始数据:");
    for (const QChar typed : sample("traverse.GT3"))
        input->insert(typed);
    answers.cancelChooser();

    pressBeside(dialog, "输出手簿 xlsx:");

    EXPECT_EQ(answers.choosers().at(0).folder, folder.path());
    EXPECT_EQ(answers.choosers().at(0).proposedName, "traverse_三角高程手簿.xlsx");
}

TEST_F(LevellingTools, AProposedBookFollowsTheInputAndReplacesNoneUnasked)
{
    Jq::F3ToExcelDialog dialog(Jq::F3ToExcelDialog::Gt3);
    auto* input = editor<QLineEdit>(dialog, "GT3 原始数据:");
    auto* output = editor<QLineEdit>(dialog, "输出手簿 xlsx:");
    input->setText(folder.write("wrong.GT3", ""));
    input->setText(sample("traverse.GT3"));
    const QString book = folder.path("traverse_三角高程手簿.xlsx");
    EXPECT_EQ(output->text(), book);

    folder.write("traverse_三角高程手簿.xlsx", "filled in");
    folder.write("mine.xlsx", "filled in");
    for (const QString& existing : {book, folder.path("mine.xlsx")}) {
        output->setText(existing);
        answers.answer(QMessageBox::No);
        press(dialog, "生成手簿");
        EXPECT_EQ(folder.read(QFileInfo(existing).fileName()), "filled in");
    }
    input->setText(folder.path("wrong.GT3"));
    EXPECT_EQ(output->text(), folder.path("mine.xlsx"));
}

TEST_F(LevellingTools, TheTriangleBookUsesTheChosenRefraction)
{
    const auto heightWith = [&](const std::function<void(QDialog&)>& choose) {
        Jq::F3ToExcelDialog dialog(Jq::F3ToExcelDialog::Gt3);
        editor<QLineEdit>(dialog, "GT3 原始数据:")->setText(sample("traverse.GT3"));
        choose(dialog);
        press(dialog, "生成手簿");
        return firstSectionHeight("traverse_三角高程手簿.xlsx");
    };
    EXPECT_NEAR(heightWith([](QDialog&) {}), 30.218643, 1e-6);
    answers.answer(QMessageBox::Yes); // to replace that book
    EXPECT_NEAR(heightWith([](QDialog& dialog) { press(dialog, "球气差改正"); }), 30.219329, 1e-6);
}

TEST_F(LevellingTools, ACutGt3FileIsConvertedAndBookedWithWarnings)
{
    const QByteArray whole = ReadBytes(SamplePath("Jq/levelling/traverse.GT3"));
    answers.choose(folder.write("cut.GT3", whole.chopped(300))).choose(folder.path("cut.HVS"));
    trigger(hub, "f3_to_hvs");
    EXPECT_THAT(logEntries().mid(1),
                ElementsAre("!GT3 文件的最后一条记录不完整，已忽略", "已生成: cut.HVS"));

    answers.inDialog([&](QDialog& dialog) {
        editor<QLineEdit>(dialog, "HVS原始文件:")->setText(folder.path("cut.HVS"));
        press(dialog, "生成手簿");
    });
    trigger(hub, "hvs_to_excel");
    EXPECT_THAT(logEntries(), testing::Contains("!测站 Z3 缺少前视目标，未计入高差统计"));
    EXPECT_TRUE(answers.lastBox().text.contains("请查看日志"));
}

TEST_F(LevellingTools, ASingleHeightShowsItsResultOrWhatIsWrong)
{
    Jq::TriangleHeightSingleDialog dialog;
    auto* zenith = editor<QLineEdit>(dialog, "天顶距:");
    const auto* height = editor<QLineEdit>(dialog, "高差 (m):");
    const std::pair<const char*, const char*> refused[] = {
        {"九十", "天顶距格式不正确"},
        {"90:00:0085.5", "天顶距格式不正确"}, // 85.5 typed behind what stood there
        {"180.0001", "天顶距必须在 0° 至 180° 之间。"},
        {"180", "斜距必须大于 0。"}};
    for (const auto& [text, message] : refused) {
        zenith->setText(text);
        press(dialog, "计算");
        EXPECT_TRUE(showsText(dialog, message)) << text;
    }

    editor<QDoubleSpinBox>(dialog, "斜距:")->setValue(200);
    editor<QDoubleSpinBox>(dialog, "仪器高:")->setValue(1.5);
    auto* prism = editor<QDoubleSpinBox>(dialog, "棱镜高:");
    prism->selectAll();
    QTest::keyClicks(prism, "1800");
    press(dialog, "计算");
    EXPECT_TRUE(showsText(dialog, "仪器高和棱镜高以米为单位"));
    prism->setValue(1.8);
    for (const char* text : {"85.5", "85:30:00", "85°30′00″"}) {
        zenith->setText(text);
        EXPECT_EQ(height->text(), "");
        press(dialog, "计算");
        EXPECT_EQ(height->text(), "15.3945") << text;
    }
    selectEntry(dialog, "折光系数:", "不改正");
    press(dialog, "计算");
    EXPECT_EQ(height->text(), "15.3918");
    EXPECT_EQ(editor<QLineEdit>(dialog, "平距 (m):")->text(), "199.3835");
}

TEST_F(LevellingTools, SimulatedReadingsGoFromBookToBookAndSayWhatTheyAre)
{
    const auto makeRoundTripBook = [&](const QString& input) {
        answers.inDialog([&](QDialog& dialog) {
            editor<QLineEdit>(dialog, "DL502 原始数据:")->setText(input);
            editor<QLineEdit>(dialog, "输出手簿 xlsx:")->setText(folder.path("book.xlsx"));
            press(dialog, "生成手簿");
        });
        trigger(hub, "dl502_round_trip_book");
        return answers.lastBox().text;
    };
    EXPECT_FALSE(makeRoundTripBook(sample("round-trip.csv")).contains("模拟"));

    Jq::ReverseLevelingDialog dialog;
    answers.choose(folder.path("book.xlsx"));
    press(dialog, "从HVS手簿导入...");
    press(dialog, "添加行");
    auto* table = dialog.findChild<QTableWidget*>();
    JqIO::Workbook lonely;
    lonely.AddSheet("高差统计").WriteText(2, 1, "A");
    ASSERT_TRUE(lonely.Save(folder.path("lonely.xlsx")));
    answers.choose(folder.path("lonely.xlsx"));
    press(dialog, "从HVS手簿导入...");
    EXPECT_TRUE(showsText(dialog, "数据不足"));
    table->setCurrentCell(1, 1);
    press(dialog, "删除行");
    EXPECT_EQ(table->item(1, 0)->text(), "2");
    press(dialog, "生成");
    EXPECT_TRUE(showsText(dialog, "第 2 行起点或终点名为空"));
    table->setCurrentCell(1, 1);
    press(dialog, "删除行");
    press(dialog, "生成");

    ASSERT_THAT(dialog.generatedFiles(), ElementsAre(folder.path("book_DL502数据.csv")));
    EXPECT_TRUE(answers.lastBox().text.contains("模拟数据，非实测"));
    answers.answer(QMessageBox::Yes); // to replace the measured book
    EXPECT_TRUE(makeRoundTripBook(dialog.generatedFiles()[0]).contains("模拟数据，非实测"));
    // The readings are drawn anew in each run: three stations, none more than 1.5 mm off.
    EXPECT_NEAR(firstSectionHeight("book.xlsx"), 0.8864, 0.0045);

    // The next dialog proposes the folder, which is no file to write.
    Jq::ReverseLevelingDialog next;
    answers.choose(folder.path("book.xlsx"));
    auto* output = editor<QLineEdit>(next, "输出 DL502 数据文件");
    const QString proposed = output->text();
    EXPECT_EQ(proposed, folder.path() + '/');
    press(next, "从HVS手簿导入...");
    output->setText(proposed);
    press(next, "生成");
    EXPECT_TRUE(showsText(next, "无法写入文件"));
}

TEST_F(LevellingTools, TypedSegmentsOutliveAStrayKey)
{
    Jq::ReverseLevelingDialog dialog;
    dialog.show();
    editor<QLineEdit>(dialog, "输出 DL502 数据文件")->setText(folder.path("out.csv"));
    press(dialog, "添加行");
    auto* table = dialog.findChild<QTableWidget*>();
    table->item(0, 1)->setText("BM1");
    table->item(0, 2)->setText("BM2");

    QTest::keyClick(table, Qt::Key_Return);
    EXPECT_FALSE(QFile::exists(folder.path("out.csv")));
    answers.answer(QMessageBox::No).answer(QMessageBox::No).answer(QMessageBox::Yes);
    press(dialog, "从HVS手簿导入...");
    QTest::keyClick(table, Qt::Key_Escape);
    EXPECT_TRUE(dialog.isVisible());
    press(dialog, "关闭");
    EXPECT_FALSE(dialog.isVisible());
}
