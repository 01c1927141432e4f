#include "levelling/Gt3Text.h"

#include "files/TextFile.h"
#include "levelling/HvsText.h"

#include <QString>
#include <gtest/gtest.h>

namespace {

/// In blocks so short that every record is spread over several, and some characters too.
QByteArray Framed(const QByteArray& stream, const QByteArray& lineEnd)
{
    QByteArray text;
    for (qsizetype start = 0; start < stream.size(); start += 7)
        text += '\x02' + stream.mid(start, 7) + "0000\x03" + lineEnd;
    return text;
}

} // namespace

TEST(Gt3Text, ReadsEveryKindOfRecord)
{
    const QString station = "_*#北站1_,1.52_*-A_,1.3";
    const QString shot = "_+B_ ?+00123456m2712955+1234567d+00123400t_*108_,1.6";
    const std::string shotLine = "B,108,123.4567,271.2955,123.456,1.6\r\n";
    const struct {
        const char* name;
        QString stream;
        std::string asHvs;
        std::vector<std::string> warnings = {};
    } cases[] = {
        {"measured", shot, shotLine},
        {"fine", "_+B_ (+00123456m08830054+12345676d_*x`108_,1.6",
         "B,108,123.4568,88.3005,12.346,1.6\r\n"},
        {"angles only", "_+B_ <0883005+1234567d_*108_,1.6", "B,108,123.4567,88.3005,-9,1.6\r\n"},
        {"unknown record", "_!job (2)_,0" + shot, shotLine},
        {"damaged",
         "_+A_ ?+00123456m27#2955+1234567d+00123400t_*108_,1.6" + shot,
         shotLine,
         {"GT3 记录不完整，已忽略：+A_ ?+00123456m27#2955+1234567d+00123400t_*108_1.6"}},
        {"oriented by a shot", station + "_+A_ ?+00050000m0900000+0000010d_*120_,1.4" + shot,
         "STATION,北站1,1.52,A,120,0.001,90,50,1.4\r\n" + shotLine},
        {"oriented in the target record", "_`#S_,1.5_+A_ ?+00050000m0900000+0000010d_`-A_,1.3",
         "STATION,S,1.5,A,110,0.001,90,50,1.3\r\n"},
        {"oriented by damaged angles",
         "_`#S_,1.5_+A_ ?+00050000m0900000+00#0010d`-A_,1.3" + shot,
         "STATION,S,1.5,A,,0,0,0,0\r\n" + shotLine,
         {"测站 S 后视点 A 无定向检测数据，请核实"}},
        {"not oriented",
         station + shot,
         "STATION,北站1,1.52,A,,0,0,0,0\r\n" + shotLine,
         {"测站 北站1 后视点 A 无定向检测数据，请核实"}},
        {"without a target record",
         station + "_*#T_,1.4" + shot,
         "STATION,T,1.4,,,0,0,0,0\r\n" + shotLine,
         {"测站 T 无定向检测数据，请核实"}},
        {"cut off", shot + shot.left(20), shotLine, {"GT3 文件的最后一条记录不完整，已忽略"}},
    };
    for (const auto& [name, stream, asHvs, expectedWarnings] : cases) {
        for (const QByteArray& text :
             {Framed(stream.toUtf8(), "\r\n"), Framed(JqIO::EncodeGbk(stream), "\r"),
              Framed(stream.toUtf8(), "\r\r\n")}) {
            std::vector<std::string> warnings;
            EXPECT_EQ(JqAlgorithm::FormatHvsText(JqIO::ParseGt3Text(text, warnings)), asHvs)
                << name;
            EXPECT_EQ(warnings, expectedWarnings) << name;
        }
    }
}
