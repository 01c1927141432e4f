#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "WindowEvents.h"
#include "app/LastDirectory.h"
#include "converter/InputListField.h"
#include "forms/CentralMeridianEdit.h"
#include "forms/Layouts.h"
#include "forms/LogPane.h"
#include "forms/PathField.h"

#include <QClipboard>
#include <QDir>
#include <QGuiApplication>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QTest>
#include <QTextBlock>
#include <gmock/gmock.h>

using namespace RoVuzizUi;
using namespace JqTest;

TEST(Layouts, EveryFieldStandsAfterItsLabel)
{
    QLineEdit* edits[6];
    for (auto*& edit : edits)
        edit = new QLineEdit;
    QWidget window;
    window.setLayout(Column({
        Group("甲", Form({{"一:", edits[0]}, {"二:", Row({edits[1], "m"})}})),
        Group("乙", Form({{"一:", edits[2]}})),
        Grid({{"三:", {}, Grow(edits[3])}, {"空:"}, {"四:", Row({edits[4]})}}),
        Row({"五:", edits[5], Stretch()}),
    }));

    int index = 0;
    for (const char* label : {"一:", "二:", "", "三:", "四:", "五:"}) {
        auto* found = *label ? editor<QLineEdit>(window, label)
                             : editor<QLineEdit>(groupBox(window, "乙"), "一:");
        EXPECT_EQ(found, edits[index++]) << label;
    }
    EXPECT_THROW(editor<QLineEdit>(window, "空:"), std::runtime_error);
}

TEST(Choosers, OpenWhereTheUserLastChoseAndACancelChangesNothing)
{
    const TempFolder folder;
    const QString file = folder.write("外业/RAW", "x"); // no suffix, so it looks like a folder
    const Chooser chooser{"选择", "所有文件 (*.*)", "Test/Open", folder.path()};
    ModalAnswers answers;
    answers.choose(file).cancelChooser().cancelChooser();

    EXPECT_EQ(ChooseOpenFile(nullptr, chooser), file);
    EXPECT_EQ(ChooseOpenFile(nullptr, chooser), "");
    EXPECT_EQ(ChooseOpenFile(nullptr, chooser), "");

    ASSERT_EQ(answers.choosers().size(), 3);
    EXPECT_EQ(answers.choosers()[0].folder, folder.path());
    EXPECT_EQ(answers.choosers()[2].folder, folder.path("外业"));
}

TEST(Choosers, SavingProposesTheNameAndCompletesItsSuffix)
{
    const TempFolder folder;
    const Chooser chooser{"保存", "Excel (*.xlsx);;CSV (*.csv)", "", folder.path("成果.csv")};
    ModalAnswers answers;
    answers.choose(folder.path("点")).choose(folder.path("点.xlsx"));

    EXPECT_EQ(ChooseSaveFile(nullptr, chooser), folder.path("点.csv"));
    EXPECT_EQ(ChooseSaveFile(nullptr, chooser), folder.path("点.xlsx"));
    EXPECT_EQ(answers.choosers()[0].proposedName, "成果.csv");
}

TEST(Choosers, PickSeveralFoldersOnceEach)
{
    const TempFolder folder;
    folder.write("a/1", "");
    folder.write("b/1", "");
    ModalAnswers answers;
    answers.chooseAll({folder.path("b"), folder.path("a"), folder.path("b")});

    EXPECT_EQ(PickFolders(nullptr, "选择", folder.path()),
              QStringList({folder.path("b"), folder.path("a")}));
}

TEST(PathField, KeepsItsTextWhenTheChooserIsCancelled)
{
    const TempFolder folder;
    auto* field = new PathField(PathField::Folder, {"选择输出目录"});
    const std::unique_ptr<QWidget> window(Panel(Form({{"输出目录：", field}})));
    ModalAnswers answers;
    answers.choose(folder.path()).cancelChooser().cancelChooser();

    pressBeside(*window, "输出目录：");
    pressBeside(*window, "输出目录：");
    EXPECT_EQ(field->path(), folder.path());
    EXPECT_EQ(answers.choosers()[1].folder, folder.path());

    field->setPath(folder.path("转换结果/一")); // still to be made
    pressBeside(*window, "输出目录：");
    EXPECT_EQ(answers.choosers()[2].folder, folder.path());
}

TEST(PathField, LeavesTheQuestionBeforeReplacingToTheCommand)
{
    const TempFolder folder;
    const QString file = folder.write("手簿.xlsx", "x");
    auto* field = new PathField(PathField::SaveFile, {"输出", "Excel (*.xlsx)"});
    const std::unique_ptr<QWidget> window(Panel(Form({{"输出：", field}})));
    ModalAnswers answers;
    answers.choose(file);

    pressBeside(*window, "输出：");
    EXPECT_EQ(field->path(), file);
}

TEST(PathDrop, DroppedAndPastedFilesAreEnteredAsTheirPaths)
{
    PathField field(PathField::Folder, {.title = "选择输出目录", .key = "Test.Dropped"});
    InputListField list({"选择"}, {});
    QStringList chosen;
    QObject::connect(&field, &PathField::pathChosen, [&](const QString& path) { chosen << path; });

    field.setPath("/data/old");
    dropFiles(*field.edit(), {"/data/成果 1/"});
    EXPECT_EQ(field.path(), "/data/成果 1");
    EXPECT_EQ(JqShared::LastFilePath("Test.Dropped"), "/data/成果 1") << "as if chosen";
    list.setPaths({"/data/b.las"});
    dropFiles(*list.edit()->viewport(), {"/data/a.las", "/data/b.las"});
    EXPECT_EQ(list.paths(), QStringList({"/data/b.las", "/data/a.las"}));
    EXPECT_EQ(chosen, QStringList("/data/成果 1"));

    auto* copied = new QMimeData;
    copied->setUrls({QUrl("file:///data/c.las")});
    QApplication::clipboard()->setMimeData(copied);
    QTest::keySequence(field.edit(), QKeySequence::Paste);
    EXPECT_EQ(field.path(), "/data/c.las");
    list.setLocked(true);
    QTest::keySequence(list.edit(), QKeySequence::Paste);
    EXPECT_EQ(list.paths().size(), 2);
    list.setLocked(false);
    QTest::keySequence(list.edit(), QKeySequence::Paste);
    EXPECT_EQ(list.paths().size(), 3);
    list.edit()->selectAll();
    QTest::keySequence(list.edit(), QKeySequence::Paste);
    EXPECT_EQ(list.paths(), QStringList("/data/c.las")) << "the last client's files were replaced";

    QApplication::clipboard()->setText("/1");
    QTest::keySequence(field.edit(), QKeySequence::Paste);
    EXPECT_EQ(field.path(), "/data/c.las/1") << "other texts are Qt's";
}

TEST(LogPane, KeepsTheNewestEntriesAsPlainTextAndOnlyErrorsInRed)
{
    LogPane log(LogPane::TimeOnly);
    log.setMaximumBlockCount(2);
    log.appendLog("最早");
    log.appendError("<b>a%1.txt</b>\n第二行");
    log.appendLog("完成");

    EXPECT_THAT(log.toPlainText().toStdString(),
                testing::MatchesRegex(R"(\[..:..:..\] <b>a%1.txt</b>)"
                                      "\n第二行\n"
                                      R"(\[..:..:..\] 完成)"));
    const auto isColored = [](const QTextBlock& block) {
        return block.begin().fragment().charFormat().hasProperty(QTextFormat::ForegroundBrush);
    };
    EXPECT_TRUE(isColored(log.document()->firstBlock()));
    EXPECT_FALSE(isColored(log.document()->lastBlock()));
}

TEST(CentralMeridianEdit, TypingStartsAtTheDegreesHoweverTheFieldWasEntered)
{
    using QTest::mouseClick;
    const auto click = [](int x) {
        return [x](QLineEdit& edit) {
            mouseClick(&edit, Qt::LeftButton, {}, {x, edit.height() / 2});
        };
    };
    const struct {
        const char* what;
        std::function<void(QLineEdit&)> enter;
    } cases[] = {
        {"a click before the text", click(1)},
        {"a click among the digits", click(60)},
        {"a click behind the text", click(390)},
        {"a double-click",
         [&](QLineEdit& edit) {
             click(60)(edit);
             QTest::mouseDClick(&edit, Qt::LeftButton, {}, {60, edit.height() / 2});
         }},
        {"Ctrl+A",
         [&](QLineEdit& edit) {
             click(60)(edit);
             click(60)(edit);
             QTest::keyClick(&edit, Qt::Key_A, Qt::ControlModifier);
         }},
        {"Tab", [](QLineEdit& edit) { QTest::keyClick(edit.previousInFocusChain(), Qt::Key_Tab); }},
        {"Home",
         [&](QLineEdit& edit) {
             click(60)(edit);
             QTest::keyClick(&edit, Qt::Key_Home);
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // The second is written as in the GNSS program, whose blanks are zeros.
        for (const bool zeroBlanks : {false, true}) {
            auto* edit = zeroBlanks ? new CentralMeridianEdit("-000°00′00.00000″;0")
                                    : MakeCentralMeridianEdit();
            auto* other = new QLineEdit;
            const std::unique_ptr<QWidget> window(Panel(Column({other, edit})));
            window->resize(400, 100);
            window->show();
            ASSERT_TRUE(waitUntilExposed(*window));
            window->activateWindow();
            other->setFocus();
            edit->setText(zeroBlanks ? "-117°30′15.00000″" : "117:30:15.00000E");
            QStringList texts;
            QObject::connect(edit, &QLineEdit::textChanged, [&] { texts << edit->displayText(); });

            c.enter(*edit);
            QTest::keyClicks(edit, "114");
            EXPECT_EQ(texts.value(0), zeroBlanks ? "-001°00′00.00000″" : "001:00:00.00000E");
            EXPECT_EQ(edit->displayText(), zeroBlanks ? "-114°00′00.00000″" : "114:00:00.00000E");
            QTest::keyClicks(edit, "30");
            EXPECT_EQ(edit->displayText(), zeroBlanks ? "-114°30′00.00000″" : "114:30:00.00000E");
        }
    }
}

TEST(CentralMeridianEdit, ASecondClickEditsMinutesAndSeconds)
{
    const std::unique_ptr<CentralMeridianEdit> edit(MakeCentralMeridianEdit());
    edit->setText("117:30:15.00000E");
    edit->show();
    ASSERT_TRUE(waitUntilExposed(*edit));
    const auto click = [&] { QTest::mouseClick(edit.get(), Qt::LeftButton, {}, {60, 8}); };
    click();
    EXPECT_TRUE(edit->hasSelectedText());
    click();
    EXPECT_FALSE(edit->hasSelectedText());
    edit->setCursorPosition(4);
    QTest::keyClicks(edit.get(), "45");
    EXPECT_EQ(edit->text(), "117:45:15.00000E");
}

TEST(CentralMeridianEdit, WhatIsTypedOrPastedMeansWhatItSaysOrIsRefused)
{
    constexpr char before[] = "120:15:00.00000E";
    const struct {
        const char *text, *typed;
        const char* pasted = nullptr; ///< unless it is the same
    } cases[] = {
        {"87", "087:00:00.00000E"},
        {"117.5", "117:30:00.00000E"},
        {"117:30", "117:30:00.00000E"},
        {"117°30′15.25″", "117:30:15.25000E"},
        {"117:00:00.00000E", "117:00:00.00000E"},
        {"1173015", "117:30:15.00000E", before},
        {"117:5", "117:05:00.00000E"},
        {"870", "087:00:00.00000E", before},
        {"117:75", "117:07:00.00000E", before},
        {"117,5", "117:00:00.00000E", before},
        {"-117", before},
        {"东经", before},
    };
    const std::unique_ptr<CentralMeridianEdit> edit(MakeCentralMeridianEdit());
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        edit->setText(before);
        edit->selectAll();
        for (const QChar character : QString(c.text)) {
            QKeyEvent key(QEvent::KeyPress, 0, Qt::NoModifier, character);
            QApplication::sendEvent(edit.get(), &key);
        }
        EXPECT_EQ(edit->text(), c.typed);

        edit->setText(before);
        QGuiApplication::clipboard()->setText(c.text);
        QTest::keyClick(edit.get(), Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ(edit->text(), c.pasted ? c.pasted : c.typed);
    }
}

TEST(CentralMeridianEdit, ARefusedCharacterIsTakenBackWithoutTheRest)
{
    const std::unique_ptr<CentralMeridianEdit> edit(MakeCentralMeridianEdit());
    edit->selectAll();
    QTest::keyClicks(edit.get(), "117,5");
    QTest::keyClick(edit.get(), Qt::Key_Backspace);
    QTest::keyClicks(edit.get(), ".5");
    EXPECT_EQ(edit->text(), "117:30:00.00000E");
    QTest::keyClick(edit.get(), Qt::Key_Backspace);
    EXPECT_EQ(edit->text(), "117:00:00.00000E");

    edit->setCursorPosition(4);
    QTest::keyClicks(edit.get(), "75");
    EXPECT_EQ(edit->text(), "117:00:00.00000E") << "not 50 minutes";
}
