#include "app/FieldGuard.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "WindowEvents.h"
#include "converter/InputListField.h"
#include "coordinates/ParameterPanel.h"
#include "forms/CentralMeridianEdit.h"
#include "forms/Layouts.h"
#include "forms/PathField.h"
#include "ribbon/RibbonBuilder.h"

#include <QApplication>
#include <QClipboard>
#include <QCloseEvent>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSpinBox>
#include <QTabWidget>
#include <QTableWidget>
#include <QTest>
#include <QTimer>
#include <QToolBar>
#include <gtest/gtest.h>

using namespace RoVuzizUi;
using namespace JqTest;

namespace {

/// Everything that starts a command here reads the table's cell and the field's text as it was
/// last handed over. The window is worked through its handle, as by mouse and keyboard, so that
/// Qt decides where the focus goes.
class Window : public QxRibbon::RibbonWindow {
public:
    Window()
    {
        RibbonBuilder ribbon(this);
        ribbon.add("工程", "文件",
                   {{.text = "计算", .run = [this] { run(); }, .shortcut = QKeySequence::Save}});
        addToolBar("工具")->addAction("工具计算", [this] { run(); });
        table->setItem(0, 0, new QTableWidgetItem("280"));
        connect(field, &QLineEdit::editingFinished, this, [this] {
            handedOver = field->text();
            if (onHandedOver)
                onHandedOver();
        });
        tabs->addTab(Panel(Column({table, field})), "一");
        tabs->addTab(new QWidget, "二");
        connect(tabs, &QTabWidget::currentChanged, this, [this] { run(); });
        setCentralWidget(tabs);
        resize(600, 500);
        show();
        becomeActive();
    }
    ~Window() override { hide(); } // a field that still has the focus hands over now, not later

    void becomeActive()
    {
        activateWindow();
        if (!waitUntil([this] { return isActiveWindow(); }))
            throw std::runtime_error("the window doesn't become active");
    }

    void run() { seen << table->item(0, 0)->text() + ' ' + handedOver; }

    void click(const QWidget& widget, QPoint at)
    {
        QTest::mouseClick(windowHandle(), Qt::LeftButton, {}, widget.mapTo(this, at));
    }
    void press(const QString& text)
    {
        const QWidget& found = *button(*this, text);
        click(found, found.rect().center());
    }
    void key(Qt::Key key, Qt::KeyboardModifiers keys = {})
    {
        QTest::keyClick(windowHandle(), key, keys);
    }
    void typeInto(QWidget* widget, const char* text)
    {
        widget->setFocus();
        if (widget == table) {
            table->setCurrentCell(0, 0);
            key(Qt::Key_F2);
        }
        for (; *text; ++text)
            QTest::keyClick(windowHandle(), *text);
    }

    QTabWidget* tabs = new QTabWidget;
    QTableWidget* table = new QTableWidget(1, 1);
    QLineEdit* field = new QLineEdit;
    QString handedOver;
    std::function<void()> onHandedOver;
    QStringList seen;

protected:
    void closeEvent(QCloseEvent*) override { run(); }
};

class FieldGuardTest : public testing::Test {
protected:
    FieldGuardTest() { qApp->installEventFilter(&guard); }

    FieldGuard guard;
};

const struct {
    const char* name;
    void (*start)(Window&);
} Ways[] = {
    {"ribbon", [](Window& window) { window.press("计算"); }},
    {"tool bar", [](Window& window) { window.press("工具计算"); }},
    {"shortcut", [](Window& window) { window.key(Qt::Key_S, Qt::ControlModifier); }},
    {"tab",
     [](Window& window) {
         const QTabBar& bar = *window.tabs->tabBar();
         window.click(bar, bar.tabRect(1).center());
     }},
    {"closing", [](Window& window) { window.close(); }},
};

TEST_F(FieldGuardTest, EveryCommandReadsWhatStandsOnTheScreen)
{
    for (const auto& [name, start] : Ways) {
        SCOPED_TRACE(name);
        Window cell;
        cell.typeInto(cell.table, "281");
        start(cell);
        EXPECT_EQ(cell.seen, QStringList("281 "));

        Window field;
        field.typeInto(field.field, "54");
        start(field);
        EXPECT_EQ(field.seen, QStringList("280 54"));
    }
}

TEST_F(FieldGuardTest, TheFocusStaysWhereItWas)
{
    Window window;
    window.typeInto(window.field, "5");
    window.press("计算");
    window.typeInto(window.field, "4");
    EXPECT_EQ(window.field->text(), "54");

    window.typeInto(window.table, "281");
    window.press("工具计算");
    EXPECT_TRUE(window.table->hasFocus());
    window.typeInto(window.table, "282");
    window.key(Qt::Key_Escape);
    window.press("计算");
    EXPECT_EQ(window.seen.last(), "281 54");
}

TEST_F(FieldGuardTest, EscapeClosesAnOpenListBeforeItCancelsAnything)
{
    Window window;
    QAction cancel;
    cancel.setShortcut(Qt::Key_Escape);
    cancel.setShortcutContext(Qt::ApplicationShortcut);
    window.addAction(&cancel);
    int canceled = 0;
    QObject::connect(&cancel, &QAction::triggered, [&] { ++canceled; });
    auto* choice = new QComboBox;
    choice->addItems({"一", "二"});
    window.tabs->currentWidget()->layout()->addWidget(choice);
    QApplication::processEvents();

    choice->showPopup();
    ASSERT_TRUE(waitUntil([] { return QApplication::activePopupWidget() != nullptr; }));
    QTest::keyClick(QApplication::activePopupWidget()->windowHandle(), Qt::Key_Escape);
    EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
    EXPECT_EQ(canceled, 0);
    window.key(Qt::Key_Escape);
    EXPECT_EQ(canceled, 1);
}

TEST_F(FieldGuardTest, ARefusalHoldsTheCommandBack)
{
    for (const bool later : {false, true}) {
        for (const auto& [name, start] : Ways) {
            SCOPED_TRACE(name);
            Window window;
            ModalAnswers answers;
            window.onHandedOver = [&] {
                window.onHandedOver = {};
                const auto refuse = [&] { QMessageBox::warning(&window, "高度", "请输入数字"); };
                later ? QTimer::singleShot(0, &window, refuse) : refuse();
            };
            window.typeInto(window.field, "x");
            start(window);
            EXPECT_EQ(answers.boxes().size(), 1);
            EXPECT_EQ(window.seen, QStringList());
            EXPECT_TRUE(window.isVisible());
            window.becomeActive(); // a window manager sees to that
            start(window);
            EXPECT_EQ(window.seen.size(), 1);
        }
    }
}

TEST_F(FieldGuardTest, ANumberOutOfRangeIsRefusedAndNotReplacedUnseen)
{
    const struct {
        const char* name;
        void (*leave)(Window&);
    } ways[] = {
        {"ribbon", [](Window& window) { window.press("计算"); }},
        {"a button that takes the focus", [](Window& window) { window.press("执行"); }},
        {"Enter", [](Window& window) { window.key(Qt::Key_Return); }},
    };
    for (const auto& [name, leave] : ways) {
        SCOPED_TRACE(name);
        Window window;
        ModalAnswers answers;
        auto* height = new QDoubleSpinBox;
        height->setRange(0.5, 100);
        height->setValue(2);
        auto* execute = new QPushButton("执行");
        QObject::connect(execute, &QPushButton::clicked, &window, &Window::run);
        window.tabs->currentWidget()->layout()->addWidget(height);
        window.tabs->currentWidget()->layout()->addWidget(execute);
        QApplication::processEvents();

        height->selectAll();
        window.typeInto(height, "0.3");
        leave(window);
        EXPECT_EQ(answers.lastBox().text, "请输入 0.5～100 之间的数值。已恢复为原来的“2.00”。");
        EXPECT_EQ(window.seen, QStringList());
        window.becomeActive();
        window.typeInto(height, "0.7");
        leave(window);
        EXPECT_EQ(height->value(), 0.7);
        EXPECT_EQ(answers.boxes().size(), 1);
    }
}

TEST_F(FieldGuardTest, ANumberOutOfRangeRefusesNeitherCancellingNorClosing)
{
    for (const bool byButton : {true, false}) {
        ModalAnswers answers;
        QDialog dialog;
        auto* height = new QDoubleSpinBox;
        height->setRange(0.5, 100);
        auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
        QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
        dialog.setLayout(Column({height, buttons}));
        dialog.show();
        ASSERT_TRUE(waitUntil([&] { return dialog.isActiveWindow(); }));

        height->setFocus();
        height->selectAll();
        for (const char digit : {'0', '.', '3'})
            QTest::keyClick(dialog.windowHandle(), digit);
        const QWidget& cancel = *buttons->button(QDialogButtonBox::Cancel);
        if (byButton)
            QTest::mouseClick(dialog.windowHandle(), Qt::LeftButton, {},
                              cancel.mapTo(&dialog, cancel.rect().center()));
        else
            dialog.close();
        EXPECT_FALSE(dialog.isVisible());
        EXPECT_EQ(answers.boxes().size(), 0);
    }
}

TEST_F(FieldGuardTest, WhatIsTypedAfterAClickReplacesTheNumber)
{
    Window window;
    auto* offset = new QDoubleSpinBox;
    offset->setDecimals(4);
    auto* planeHeight = MakeProjectionHeightEdit();
    auto* plain = new QLineEdit("0.0000");
    plain->setInputMethodHints(Qt::ImhPreferNumbers);
    for (QWidget* field : std::initializer_list<QWidget*>{offset, planeHeight, plain})
        window.tabs->currentWidget()->layout()->addWidget(field);
    QApplication::processEvents();
    for (QLineEdit* edit : {offset->findChild<QLineEdit*>(), planeHeight, plain}) {
        const auto type = [&](const char* text) {
            for (; *text; ++text)
                QTest::keyClick(window.windowHandle(), *text);
            return edit->text();
        };
        const auto clickAndType = [&](const char* text) {
            const int behindLastDecimal = edit->fontMetrics().horizontalAdvance("0.0000") + 4;
            window.click(*edit, {behindLastDecimal, edit->rect().center().y()});
            return type(text);
        };
        EXPECT_EQ(clickAndType("15"), "15");
        window.key(Qt::Key_Return); // and once more after a look at the result
        EXPECT_EQ(clickAndType("2.34"), "2.34");
        EXPECT_EQ(clickAndType("5"), "2.345"); // the second click places the cursor
        window.field->setFocus();
        EXPECT_EQ(clickAndType("6.25"), "6.25");
        QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {},
                           edit->mapTo(&window, QPoint(6, edit->rect().center().y())));
        EXPECT_EQ(type("7.5"), "7.5"); // a double click takes the decimals along
    }
}

TEST_F(FieldGuardTest, AClickIntoANameThatLooksLikeANumberOnlyPlacesTheCursor)
{
    Window window;
    window.field->setText("101");
    window.click(*window.field, {window.field->width() - 8, window.field->rect().center().y()});
    QTest::keyClick(window.windowHandle(), '2');
    EXPECT_EQ(window.field->text(), "1012");
}

TEST_F(FieldGuardTest, NumbersFromInputMethodsAndSpreadsheetsAreTaken)
{
    QDoubleSpinBox offset;
    QLineEdit* planeHeight = MakeProjectionHeightEdit();
    const std::unique_ptr<QWidget> owner(planeHeight);
    for (QWidget* field : std::initializer_list<QWidget*>{&offset, planeHeight}) {
        auto* edit = field == planeHeight ? planeHeight : offset.findChild<QLineEdit*>();
        edit->selectAll();
        for (const char* text : {"１2", "。", "5"}) {
            QInputMethodEvent event;
            event.setCommitString(text);
            QApplication::sendEvent(field, &event);
        }
        EXPECT_EQ(edit->text(), "12.5");
    }
    planeHeight->selectAll();
    planeHeight->insert("28.5\n"); // pasted from a spreadsheet
    EXPECT_EQ(planeHeight->text(), "28.5");

    QApplication::clipboard()->setText("-7.12567891\n");
    offset.setMinimum(-10);
    offset.selectAll();
    QTest::keySequence(&offset, QKeySequence::Paste);
    EXPECT_EQ(offset.value(), -7.13);
    planeHeight->selectAll();
    QTest::keySequence(planeHeight, QKeySequence::Paste);
    EXPECT_EQ(planeHeight->text(), "-7.1257");
}

TEST_F(FieldGuardTest, PastingFromTheMenuDoesTheSameAsByTheKeys)
{
    QDoubleSpinBox offset;
    PathField path(PathField::Folder, {});
    InputListField files({}, {});
    const std::unique_ptr<QLineEdit> meridian(MakeCentralMeridianEdit());
    const auto paste = [](QWidget& widget) {
        QContextMenuEvent open(QContextMenuEvent::Mouse, {5, 5}, widget.mapToGlobal(QPoint(5, 5)));
        QTimer::singleShot(0, [] { // a spin box waits for its menu
            QWidget* menu = QApplication::activePopupWidget();
            for (QAction* action : menu->actions())
                if (action->text().startsWith(QLineEdit::tr("&Paste")))
                    action->trigger();
            menu->close();
        });
        QApplication::sendEvent(&widget, &open);
        ASSERT_TRUE(waitUntil([] { return !QApplication::activePopupWidget(); }));
    };

    QApplication::clipboard()->setText("117.5");
    paste(*meridian);
    EXPECT_EQ(meridian->text(), "117:30:00.00000E");
    QApplication::clipboard()->setText("7.12567891");
    offset.show();
    ASSERT_TRUE(waitUntilExposed(offset));
    offset.selectAll();
    paste(offset);
    EXPECT_EQ(offset.value(), 7.13);
    auto* copied = new QMimeData;
    copied->setUrls({QUrl("file:///data/a.las")});
    QApplication::clipboard()->setMimeData(copied);
    paste(*path.edit());
    EXPECT_EQ(path.path(), "/data/a.las");
    paste(*files.edit()->viewport());
    EXPECT_EQ(files.paths(), QStringList("/data/a.las"));
}

TEST_F(FieldGuardTest, TheWheelChangesOnlyTheFieldWithTheFocus)
{
    auto* number = new QSpinBox;
    auto* choice = new QComboBox;
    choice->addItems({"一", "二", "三"});
    choice->setCurrentIndex(1);
    auto* tall = new QWidget;
    tall->setMinimumHeight(2000);
    QScrollArea area;
    area.setWidget(Panel(Column({number, choice, tall})));
    area.resize(300, 300);
    area.show();
    ASSERT_TRUE(waitUntil([&] { return area.isActiveWindow(); }));
    const auto turnOver = [&](const QWidget& widget) {
        const QPointF at = widget.mapTo(&area, widget.rect().center());
        QWheelEvent event(at, area.mapToGlobal(at), {}, {0, -120}, {}, {}, Qt::NoScrollPhase,
                          false);
        QSpontaneKeyEvent::setSpontaneous(&event);
        qApp->notify(area.windowHandle(), &event);
        const bool scrolled = area.verticalScrollBar()->value() > 0;
        area.verticalScrollBar()->setValue(0);
        return scrolled;
    };

    area.setFocus();
    EXPECT_TRUE(turnOver(*number));
    EXPECT_TRUE(turnOver(*choice));
    EXPECT_EQ(number->value(), 0);
    EXPECT_EQ(choice->currentIndex(), 1);

    choice->setFocus();
    EXPECT_FALSE(turnOver(*choice));
    EXPECT_EQ(choice->currentIndex(), 2);
}

} // namespace
