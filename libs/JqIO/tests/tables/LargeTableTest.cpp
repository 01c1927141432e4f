#include "TestFiles.h"
#include "files/TextFile.h"
#include "tables/LocalTableFileRepository.h"

#include <gmock/gmock.h>

namespace {

TEST(LargeTable, KeepsEveryRowInOrderWhereverItsEncodingShows)
{
    QString text;
    JqDomain::TextRows expected;
    for (int i = 0; i < 40000; ++i) {
        text += QString(i % 2 ? "P%1, 1.5 ,\r\n" : " P%1\t1.5  2\r").arg(i);
        expected.push_back({"P" + std::to_string(i), "1.5", i % 2 ? "" : "2"});
    }
    text += "\n\u3000\n桥头,3";
    expected.push_back({"桥头", "3"});

    const JqTest::TempFolder folder;
    for (const QByteArray& bytes :
         {text.toUtf8(), text.toUtf8().prepend("\xEF\xBB\xBF"), JqIO::EncodeGbk(text)}) {
        folder.write("table.txt", bytes);
        EXPECT_TRUE(JqIO::LocalTableFileRepository::Read(folder.utf8Path("table.txt")).cells ==
                    expected);
    }
}

} // namespace
