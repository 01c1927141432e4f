#include "coordinates/T47Records.h"

#include <gtest/gtest.h>

using namespace JqDomain;

TEST(ProjectionSettings, CheckNamesTheFirstFault)
{
    const struct {
        GaussProjectionSettings settings;
        std::string_view start;
    } cases[] = {
        {{.ellipsoid = {"", 6378137, 0}}, "椭球长半轴"},
        {{.centralMeridian = 200, .ellipsoid = {"x", 6000000, 350.1}}, "椭球扁率"},
        {{.modelCode = 4}, "T47 转换模型"},
        {{.sevenForward = {.RY = NAN}}, "地心七参数含"},
        {{.sevenForward = {.Km = -1}}, "地心七参数尺度"},
        {{.forward = {.f = INFINITY}}, "四参数或高程"},
        {{.forward = {.Km = 0}}, "四参数尺度"},
        {{.forward = {.Type = 4}}, "高程拟合类型"},
        {{.centralMeridian = NAN}, "中央子午线必须"},
        {{.projectionHeight = -100001}, "投影面高"},
        {{.falseNorthing = NAN}, "假东"},
        {{.heightAnomaly = NAN}, "高程异常"},
        {{.zoneWidth = 2}, "投影分带"},
        {{.averageLatitude = 86}, "平均纬度"},
        {{.scaleFactor = 0}, "比例尺"},
        {{.configured = true, .centralMeridian = 114, .zoneWidth = 6}, "中央子午线与"},
        {{.centralMeridian = -75, .includeZone = true}, "加带号"},
    };
    for (const auto& [settings, start] : cases)
        EXPECT_TRUE(ValidateProjectionSettings(settings, false).starts_with(start)) << start;
    EXPECT_EQ(ValidateProjectionSettings({.ellipsoid = {"x", 6000000, 350}}, false), "");
    EXPECT_EQ(ValidateProjectionSettings({}, true), "请先在工程设置中填写目标投影参数");
}

TEST(ProjectionSettings, CombinedFormKeepsOnlyTheGroupsThatTheModelUsed)
{
    const struct {
        int model;
        bool keepsPlane, keepsSeven, keepsAnomaly;
    } cases[] = {{0, true, true, true},
                 {4, true, false, false},
                 {7, false, true, true},
                 {2000, false, false, true}};
    for (const auto& [model, keepsPlane, keepsSeven, keepsAnomaly] : cases) {
        const auto settings = NormalizeConversionModel({.hasHeightAnomaly = true,
                                                        .modelCode = model,
                                                        .forward = {.CX = 1},
                                                        .sevenForward = {.CX = 1}});
        EXPECT_EQ(settings.modelCode, 0);
        EXPECT_EQ(settings.forward.CX == 1, keepsPlane) << model;
        EXPECT_EQ(settings.sevenForward.CX == 1, keepsSeven) << model;
        EXPECT_EQ(settings.hasHeightAnomaly, keepsAnomaly) << model;
        EXPECT_EQ(settings.heightFittingConfigured, model == 4);
    }
    EXPECT_FALSE(HasTargetConversion({.forward = {.CX = 1}}));
    EXPECT_TRUE(HasTargetConversion({.forward = {.e = NAN}}));
}

TEST(T47ParameterSet, ListLengthTellsTheHeightModel)
{
    for (const auto& [type, length] : {std::pair{0, 5u}, {1, 7u}, {2, 10u}, {3, 9u}})
        EXPECT_EQ(MakeFourParameterSet({.Type = type}).coefficients.size(), length);
    EXPECT_EQ(MakeCgcs2000Set().coefficients, (std::vector<double>{0, 0, 0, 1}));
}
