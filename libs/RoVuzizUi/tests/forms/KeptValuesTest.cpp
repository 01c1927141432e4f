#include "forms/KeptValues.h"

#include <QLineEdit>
#include <QTest>
#include <gtest/gtest.h>

using namespace RoVuzizUi;

namespace {

/// A window with one kept height, and sites far from each other.
class KeptValuesTest : public testing::Test {
protected:
    KeptValuesTest()
    {
        QObject::connect(&values, &KeptValues::takenOver,
                         [this](const QString& sentence) { said = sentence; });
    }
    static JobData site(const QString& name, double longitude)
    {
        return JobData::OfFile(name, {.degrees{{longitude, longitude, 31, 31}}});
    }
    void type(const QString& text)
    {
        field.selectAll();
        QTest::keyClicks(&field, text);
    }
    /// What the next result says.
    QString result()
    {
        said.clear();
        values.noteResult();
        return said;
    }

    QLineEdit field{"0"};
    KeptValues values;
    KeptValue* height = values.add(&field, "投影面高 %1 m");
    QString said;
    const JobData first = site("甲", 117), second = site("乙", 114), third = site("丙", 111);
};

} // namespace

TEST_F(KeptValuesTest, AValueIsForTheDataThatWaitOrTheNextAndThenForTheGroundAroundThem)
{
    values.showData(first);
    type("500");
    values.showData(second); // before the first had its result
    EXPECT_FALSE(height->isHidden());
    EXPECT_EQ(result(), "沿用上次的投影面高 500 m（甲），不适用请更正");
    EXPECT_NE(result(), "") << "each time";

    type("800"); // these have theirs
    values.showData(third);
    EXPECT_EQ(result(), "");
    values.showData(site("丙二", 111.1)); // another point of the same network
    EXPECT_EQ(result(), "");
    EXPECT_EQ(values.madeWith(), "（投影面高 800 m）");
    values.showData(first);
    EXPECT_EQ(result(), "沿用上次的投影面高 800 m（丙），不适用请更正");
    type("0");
    EXPECT_EQ(result(), "") << "the default";
    values.showData(third);
    EXPECT_EQ(result(), "") << "is nobody's";
}

TEST_F(KeptValuesTest, TheUserMakesAValueTheirsByTheMarkByEnterOrByTypingItAgain)
{
    type("500");
    values.showData(first);
    EXPECT_EQ(result(), "");
    const std::function<void()> ways[] = {
        [&] { QTest::mouseClick(height, Qt::LeftButton); },
        [&] { QTest::keyClick(&field, Qt::Key_Return); },
        [&] { type("500"); },
    };
    for (double longitude = 100; const auto& accept : ways) {
        values.showData(site("别处", ++longitude));
        QTest::mouseClick(&field, Qt::LeftButton); // only looks
        QTest::keyClick(&field, Qt::Key_Tab);
        EXPECT_FALSE(height->isHidden());
        accept();
        EXPECT_TRUE(height->isHidden());
        EXPECT_EQ(result(), "");
    }
}
