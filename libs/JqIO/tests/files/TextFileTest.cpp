#include "files/TextFile.h"

#include "TestFiles.h"
#include "files/CsvFields.h"

#include <gmock/gmock.h>

using namespace JqIO;

TEST(TextFile, DetectsTheEncodingFromTheWholeFile)
{
    const QByteArray gbk = "\xD6\xD0\xCE\xC4";
    const QByteArray ascii(20000, 'a');
    const struct {
        QByteArray bytes;
        QString text;
    } cases[] = {
        {"中文\r\n", "中文\r\n"},
        {"\xEF\xBB\xBF中文", "中文"},
        {gbk, "中文"},
        {"\xD7\xAE 1,\xCB\xAE 1", "桩 1,水 1"}, // valid UTF-8, too
        {"31°15′, Δ, é, Точка, שלום, مرحبا", "31°15′, Δ, é, Точка, שלום, مرحبا"},
        {"1\r\n\x1A", "1\r\n"},
        {ascii + gbk, ascii + "中文"},
        {"\xFF\xFE\x2D\x4E\x87\x65", "中文"},
        {"", ""},
    };
    const JqTest::TempFolder folder;
    for (const auto& c : cases) {
        QString error = "stale";
        EXPECT_EQ(ReadTextDetected(folder.write("a.txt", c.bytes), &error), c.text);
        EXPECT_EQ(error, "");
    }
    QString error;
    ReadTextDetected(folder.path("none"), &error);
    EXPECT_EQ(error, "无法打开文件：" + folder.path("none"));
}

TEST(TextFile, EncodesGbk)
{
    EXPECT_EQ(EncodeGbk(QString("中文1").repeated(9000)), QByteArray("\xD6\xD0\xCE\xC4"
                                                                     "1")
                                                              .repeated(9000));
    EXPECT_EQ(EncodeGbk("a한b"), "a?b");
}

TEST(TextFile, SplitsAtEveryKindOfLineEnd)
{
    EXPECT_EQ(SplitLines(u"a\r\n\nb\rc\n"), (QStringList{"a", "", "b", "c"}));
}

TEST(CsvFields, WhatIsJoinedSplitsAgain)
{
    const QStringList fields{"A", "", "a,b", "甲，乙", "\"", "say \"hi\"", ""};
    EXPECT_EQ(SplitCsvLine(JoinCsvLine(fields)), fields);
    EXPECT_EQ(SplitImportCsvLine(JoinCsvLine(fields)), fields);
    EXPECT_EQ(JoinCsvLine({"A", "1\"2"}), "A,\"1\"\"2\"");
}

TEST(CsvFields, SecondsMarksDoNotSwallowCommas)
{
    EXPECT_EQ(SplitCsvLine(u"P,30°15'20\"，114°10'5\",50"),
              (QStringList{"P", "30°15'20\"", "114°10'5\"", "50"}));
}

TEST(CsvFields, TheStrictReaderNamesTheFault)
{
    EXPECT_EQ(SplitImportCsvLine(u" a，b , \" c,d \" ,"), (QStringList{"a，b", "c,d", ""}));
    const std::pair<QString, const char*> cases[] = {
        {"a\"b\"", "CSV 引号位置无效"},
        {"\"a\"b", "CSV 引号后存在多余字符"},
        {"x,\"a\"\"", "CSV 引号未闭合，首版不支持跨行字段"},
    };
    for (const auto& c : cases)
        EXPECT_THAT([&] { SplitImportCsvLine(c.first); },
                    testing::ThrowsMessage<std::runtime_error>(testing::StrEq(c.second)));
}
