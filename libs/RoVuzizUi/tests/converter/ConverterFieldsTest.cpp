#include "DialogDriver.h"
#include "ErrorOf.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "WindowEvents.h"
#include "app/LastDirectory.h"
#include "converter/BatchProgressPanel.h"
#include "converter/InputListField.h"
#include "converter/T47Fields.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <gtest/gtest.h>

using namespace RoVuzizUi;
using namespace JqTest;

TEST(InputListField, ListsAFileOnceAndLeavesMissingOnesOutOfTheBatch)
{
    const TempFolder folder;
    const QString first = folder.write("a.las", ""), second = folder.write("A.las", "");
    InputListField list({"选择"}, {});
    list.edit()->setPlainText(" " + QString(first).replace('/', '\\') + "\n\n/missing.las");
    ModalAnswers answers;
    answers.chooseAll({first, second});

    press(list, "添加...");

    EXPECT_EQ(list.paths(), QStringList({first, "/missing.las", second}));
    EXPECT_EQ(list.existingFiles(), QStringList({first, second}));
    EXPECT_EQ(list.missingFiles(), QStringList("/missing.las"));
}

TEST(InputListField, EveryClickRemovesOneWholeLine)
{
    InputListField list({}, {});
    list.setPaths({"a", "b", "c"});
    list.edit()->moveCursor(QTextCursor::NextBlock);
    for (const QStringList& left : {QStringList{"a", "c"}, QStringList{"a"}, QStringList{}}) {
        press(list, "删除行");
        EXPECT_EQ(list.paths(), left);
    }
}

TEST(BatchProgressPanel, NoPlaceholderShowsBetweenTwoFiles)
{
    struct PaintedTexts : QObject {
        bool eventFilter(QObject* bar, QEvent* event) override
        {
            if (event->type() == QEvent::Paint)
                texts << static_cast<QProgressBar*>(bar)->text();
            return false;
        }
        QStringList texts;
    } painted;
    BatchProgressPanel panel("", ElapsedLabel::MinutesSeconds);
    panel.show();
    ASSERT_TRUE(waitUntilExposed(panel));
    panel.start(2);
    panel.findChild<QProgressBar*>("batchCurrentBar")->installEventFilter(&painted);
    panel.showProgress(100, "写入中…   %p%");
    panel.showBusy("读取中…");
    EXPECT_TRUE(painted.texts.contains("读取中…"));
    EXPECT_TRUE(painted.texts.filter("%p").isEmpty()) << painted.texts.join('|').toStdString();
}

namespace {

class T47FieldsTest : public testing::Test {
protected:
    T47FieldsTest()
    {
        JqShared::OpenLastDirectorySettings().clear();
        open();
    }
    void open()
    {
        window = std::make_unique<QWidget>();
        fields = new T47Fields(
            {.key = "Test.T47File"}, [this] { return inputs; }, window.get());
        fields->setExtentReader([](const QString& path) {
            const double east = path.endsWith("甲.tif")   ? 400000
                                : path.endsWith("乙.tif") ? 500000
                                                          : 600000;
            return JqDomain::MapExtent{east, east + 100, 3400000, 3400100};
        });
        fields->setMeridianReader([](const QString& path) {
            return path.endsWith("111.tif") ? 111 : path.endsWith("114.tif") ? 114 : 0;
        });
        auto* form = new QFormLayout;
        fields->addRowsTo(form);
        window->setLayout(form);
        fields->restoreJob();
    }
    void chooseSet(const char* meridian, const QByteArray& more = {}, const char* name = "site.t47")
    {
        answers.choose(folder.write(name, QByteArray("[T47]\nFormatVersion=3\nModel=4\n"
                                                     "CentralMeridian=\"") +
                                              meridian + "\"\n" + more));
        pressBeside(*window, "T47参数文件：");
    }
    bool marksMeridian() { return !source().findChild<KeptValue*>()->isHidden(); }
    QLineEdit& source() { return *editor<QLineEdit>(*window, "原始坐标中央子午线："); }
    QComboBox& plane() { return *editor<QComboBox>(*window, "原始坐标所在平面："); }

    TempFolder folder;
    ModalAnswers answers;
    std::unique_ptr<QWidget> window;
    T47Fields* fields = nullptr;
    QStringList inputs{folder.write("甲.tif", "")};
};

} // namespace

TEST_F(T47FieldsTest, TheSourceMeridianFollowsTheFileUntilItIsTyped)
{
    for (const char* meridian : {"114:30:00.00000E", "117:00:00.00000E"}) {
        chooseSet(meridian);
        EXPECT_EQ(source().text(), meridian);
        EXPECT_TRUE(fields->madeWith().endsWith(
            QString("site.t47，原始坐标中央子午线 %1）").arg(meridian)));
    }
    source().setText("120:00:00.00000E");
    chooseSet("114:00:00.00000E");
    EXPECT_EQ(fields->source().centralMeridian, 120);
    EXPECT_TRUE(fields->isComplete());

    folder.write("site.t47", "no set");
    EXPECT_NE(ErrorOf([&] { fields->readParameters(); }), "");
    EXPECT_FALSE(fields->isComplete());
}

TEST_F(T47FieldsTest, TheSystemThatDataDeclareComesBeforeTheFilesMeridian)
{
    const auto list = [&](const QStringList& names) {
        inputs.clear();
        for (const QString& name : names)
            inputs << folder.write(name, "");
        fields->showData();
        return fields->source().centralMeridian;
    };
    QString report;
    QObject::connect(fields, &T47Fields::fileRead, [&](const QString& text) { report = text; });
    list({"111.tif"});
    chooseSet("117:30:00.00000E");
    EXPECT_EQ(fields->source().centralMeridian, 111);
    EXPECT_TRUE(report.endsWith("按数据自带的坐标系为 111:00:00.00000E")) << report.toStdString();
    EXPECT_EQ(list({"114.tif"}), 114) << "with the file there already";
    EXPECT_EQ(list({"乙.tif", "111.tif"}), 111) << "the first declares none";
    EXPECT_EQ(list({"乙.tif"}), 117.5);
    source().setText("120:00:00.00000E");
    EXPECT_EQ(list({"114.tif"}), 120) << "typed";
}

TEST_F(T47FieldsTest, ATypedMeridianServesItsJobAndNoOther)
{
    for (const bool restarts : {false, true}) {
        SCOPED_TRACE(restarts);
        JqShared::OpenLastDirectorySettings().clear();
        inputs = {folder.path("甲.tif")};
        open();
        const auto rest = [&] { restarts ? open() : void(); };
        const auto list = [&](const QStringList& names) {
            inputs.clear();
            for (const QString& name : names)
                inputs << folder.write(name, "");
            fields->showData();
        };
        source().setText("120:00:00.00000E"); // before anything else
        chooseSet("117:00:00.00000E", {}, "甲.t47");
        EXPECT_EQ(fields->source().centralMeridian, 120);
        (void)fields->readParameters();
        rest();
        chooseSet("117:30:00.00000E", {}, "甲改.t47"); // the same data once more
        EXPECT_EQ(fields->source().centralMeridian, 120);
        EXPECT_FALSE(marksMeridian());
        (void)fields->readParameters();

        rest();
        list({"甲.tif", "乙.tif"}); // one job's and another's
        EXPECT_TRUE(marksMeridian());
        list({"乙.tif"});
        EXPECT_TRUE(marksMeridian());
        chooseSet("114:00:00.00000E", {}, "乙.t47");
        EXPECT_EQ(fields->source().centralMeridian, 120) << "perhaps typed for these, too";
        EXPECT_TRUE(marksMeridian());
        source().setText("114:00:00.00000E");
        EXPECT_FALSE(marksMeridian());
        (void)fields->readParameters();

        chooseSet("117:00:00.00000E", {}, "丙.t47");
        list({"丙.tif"});
        EXPECT_TRUE(marksMeridian());
        chooseSet("114:00:00.00000E", {}, "丙.t47");
        EXPECT_FALSE(marksMeridian()) << "his own file says the same";
        source().setText(
            "111:00:00.00000E"); // for the next client, while the last one's are listed
        rest();
        chooseSet("108:00:00.00000E", {}, "丙.t47");
        list({"丙.tif"});
        EXPECT_EQ(fields->source().centralMeridian, 111);
        EXPECT_FALSE(marksMeridian());
        EXPECT_EQ(fields->madeWith(), "（T47参数文件 " + QFileInfo(folder.path()).fileName() +
                                          "/丙.t47，原始坐标中央子午线 111:00:00.00000E）");
    }
}

TEST_F(T47FieldsTest, AMeridianThatWasTypedLikeTheFilesStaysTypedAfterARestart)
{
    source().setText("117:00:00.00000E");
    chooseSet("117:00:00.00000E");
    (void)fields->readParameters();
    open();
    chooseSet("117:30:00.00000E", {}, "next.t47");
    EXPECT_EQ(fields->source().centralMeridian, 117);
}

TEST_F(T47FieldsTest, TheLastOfTwoWindowsIsKeptAsAWhole)
{
    source().setText("120:00:00.00000E");
    chooseSet("117:00:00.00000E", {}, "甲.t47");
    const auto other = std::move(window);
    T47Fields* others = fields;
    open();
    chooseSet("114:00:00.00000E", {}, "乙.t47");
    (void)fields->readParameters();
    (void)others->readParameters();
    open();
    EXPECT_TRUE(editor<QLineEdit>(*window, "T47参数文件：")->text().endsWith("甲.t47"));
    EXPECT_EQ(fields->source().centralMeridian, 120);
}

TEST_F(T47FieldsTest, ACorrectedFileStopsOnceWhenItsMeridianIsAnother)
{
    const auto correct = [&](QByteArray from, QByteArray to) {
        folder.write("site.t47", folder.read("site.t47").replace(from, to));
    };
    const auto refusal = [&] { return ErrorOf([&] { (void)fields->readParameters(); }); };
    constexpr char changed[] = "T47 文件的中央子午线已改变，请核对原始坐标中央子午线后再开始";
    chooseSet("117:00:00.00000E");
    correct("Model=4", "Model=4\n[parameters4]\nCX=5\n[T47]");
    EXPECT_EQ(refusal(), "");
    for (const auto& [from, to, restarts] :
         {std::tuple{"117:", "114:", false}, std::tuple{"114:", "111:", true}}) {
        correct(from, to);
        if (restarts)
            open();
        EXPECT_EQ(refusal(), changed);
        EXPECT_EQ(source().text().left(4), to);
        EXPECT_EQ(refusal(), "");
    }

    source().setText("120:00:00.00000E");
    (void)fields->readParameters();
    correct("111:", "117:");
    EXPECT_EQ(refusal(), changed);
    EXPECT_EQ(fields->source().centralMeridian, 120);
}

TEST_F(T47FieldsTest, ATypedPathIsReadWithoutLeavingTheField)
{
    const QString path = folder.write("site.t47", "[T47]\nFormatVersion=3\nModel=4\n"
                                                  "CentralMeridian=\"117:00:00.00000E\"\n");
    int reads = 0;
    QObject::connect(fields, &T47Fields::fileRead, [&] { ++reads; });
    auto* edit = editor<QLineEdit>(*window, "T47参数文件：");
    for (const QChar letter : path)
        edit->insert(letter);
    EXPECT_TRUE(fields->isComplete());
    emit edit->editingFinished();
    EXPECT_EQ(reads, 1);
}

TEST_F(T47FieldsTest, AsksForThePlaneOnlyWhereTheMeridiansLeaveItOpen)
{
    chooseSet("117:00:00.00000E");
    EXPECT_TRUE(plane().isHidden());
    chooseSet("117:00:00.00000E", "ProjectionHeight=500\n");
    EXPECT_FALSE(plane().isHidden());
    EXPECT_FALSE(fields->isComplete());
    EXPECT_EQ(ErrorOf([&] { fields->readParameters(); }), "请选择原始坐标所在平面");

    selectEntry(*window, "原始坐标所在平面：", "T47 投影面（投影面高 500）");
    EXPECT_TRUE(fields->isComplete());
    EXPECT_EQ(fields->source().plane, JqDomain::SourcePlane::OfSet);

    source().setText("114:00:00.00000E");
    EXPECT_TRUE(plane().isHidden());
    EXPECT_TRUE(fields->isComplete());
    source().setText("117:00:00.00000E");
    EXPECT_TRUE(fields->isComplete());
    chooseSet("117:00:00.00000E", "ProjectionHeight=300\n");
    EXPECT_FALSE(fields->isComplete()) << "that answer was for another plane";
    selectEntry(*window, "原始坐标所在平面：", "T47 投影面（投影面高 300）");
    chooseSet("117:00:00.00000E", "ProjectionHeight=300\n", "next.t47");
    EXPECT_FALSE(fields->isComplete()) << "and that one for another site";
}

TEST_F(T47FieldsTest, ThePlanesAreToldApartByWhateverMovesPoints)
{
    const QByteArray beijing = "SemiMajorAxis=6378245\nInverseFlattening=298.3\n";
    const struct {
        QByteArray more;
        const char* plane;
    } cases[] = {
        {"[coordinateSystem]\n[targetEllipsoid]\nName=\"北京1954\"\n" + beijing,
         "T47 投影面（北京1954 椭球，投影面高 0）"},
        {"[coordinateSystem]\nFalseEasting=39500000\nNorthPositive=0\n",
         "T47 投影面（投影面高 0，东向加常数 39500000，X 向南）"},
    };
    for (const auto& c : cases) {
        chooseSet("117:00:00.00000E", c.more);
        EXPECT_GE(plane().findText(c.plane), 0) << plane().itemText(1).toStdString();
    }
}

TEST_F(T47FieldsTest, ASetWithoutAMeridianTakesTheSources)
{
    source().setText("117:00:00.00000E");
    chooseSet("000:00:00.00000E");
    EXPECT_EQ(fields->source().centralMeridian, 117);
    EXPECT_TRUE(fields->isComplete());
}

TEST_F(T47FieldsTest, AJobComesBackAsItWasOrStaysIncomplete)
{
    chooseSet("117:00:00.00000E", "ProjectionHeight=500\n");
    selectEntry(*window, "原始坐标所在平面：", "标准高斯投影（投影面高 0）");
    open();
    EXPECT_TRUE(fields->isComplete());
    EXPECT_EQ(fields->source().plane, JqDomain::SourcePlane::Ordinary);

    source().setText("114:00:00.00000E");
    open();
    EXPECT_EQ(fields->source().centralMeridian, 114);

    JqShared::OpenLastDirectorySettings().remove("Test.SourceMeridian");
    open();
    EXPECT_FALSE(fields->isComplete());
    EXPECT_TRUE(showsText(*window, "请填写原始坐标中央子午线"));
}

TEST(BatchProgressPanel, AStopOutweighsAFailureAndEachBatchStartsClean)
{
    const struct {
        bool success, canceled;
        const char* text;
    } cases[] = {
        {false, true, "已取消"}, {false, false, "完成（部分失败）"}, {true, false, "转换完成"}};
    BatchProgressPanel progress("已用时：", ElapsedLabel::MinutesSeconds);
    const auto* files = progress.findChild<QProgressBar*>("batchFilesBar");
    for (const auto& first : cases) {
        progress.start(2);
        EXPECT_FALSE(progress.finishFile(first.success, first.canceled));
        EXPECT_EQ(files->text(), "文件 1 / 2");
        EXPECT_TRUE(progress.finishFile(true, false));
        EXPECT_EQ(files->text(), first.text);
    }
}

TEST(ElapsedLabel, TheFirstFieldNeverWraps)
{
    EXPECT_EQ(ElapsedLabel::timeText(3'907'999, ElapsedLabel::MinutesSeconds), "65:07");
    EXPECT_EQ(ElapsedLabel::timeText(363'907'000, ElapsedLabel::HoursMinutesSeconds), "101:05:07");
}
