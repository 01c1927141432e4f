#include "coordinates/ParameterChoice.h"

#include <gmock/gmock.h>

using namespace JqAlgorithm;
using namespace JqDomain;

TEST(ParameterChoice, ASetConvertsOnlyWhatItIsGoodFor)
{
    using enum CoordinateKind;
    using enum T47CalculationMethod;
    const ShownPlane east117{"117:00:00.00000E", 0}, high117{"117:00:00.00000E", 500},
        unset{UnsetCentralMeridianText, 0}, noHeight{"117:00:00.00000E", {}};
    auto site = MakeFourParameterSet({.CX = 5});
    auto fit = site;
    fit.centralMeridianText = east117.centralMeridianText;
    auto combined = fit;
    combined.model = ConversionModel::Combined;
    const int constant = HeightFittingType::Constant;
    const struct {
        const char* what;
        KnownParameters known;
        ShownConversion shown;
        const char* refusal = "";
        ShownPlane used{};
    } cases[] = {
        {"a fit on its plane", {fit, east117}, {FourParameter, constant, east117}, "", east117},
        {"a fit at another height", {fit, east117}, {FourParameter, constant, high117}, "117:00"},
        {"no height", {fit, east117}, {FourParameter, constant, noHeight}, "投影面高"},
        {"another height fit", {fit, east117}, {FourParameter, 2, east117}, "请先计算或导入"},
        {"another model", {fit, east117}, {SevenParameter, 0, east117}, "请先计算或导入"},
        {"nothing", {}, {FourParameter, constant, east117}, "请先计算或导入"},
        {"a projection needs no set", {fit, east117}, {Standard2000, 0, high117}, "", high117},
        {"a site's fit follows", {site, unset}, {FourParameter, constant, high117}, "", high117},
        {"a site's fit alone",
         {site, unset},
         {FourParameter, constant, unset},
         "请先输入中央子午线"},
        {"from plane to plane",
         {site, unset},
         {FourParameter, constant, unset, Plane, Plane},
         "",
         unset},
        {"a combined set",
         {combined, east117},
         {FourParameter, constant, east117},
         "只有 Bastolin"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const auto answer = ParametersFor(c.shown, c.known);
        EXPECT_THAT(answer.refusal, testing::HasSubstr(c.refusal));
        EXPECT_EQ(bool(answer), !*c.refusal);
        EXPECT_EQ(answer.set.IsUsable(), !*c.refusal);
        if (answer) {
            EXPECT_EQ(answer.set.centralMeridianText, c.used.centralMeridianText);
            EXPECT_EQ(answer.set.projectionHeight, c.used.projectionHeight);
        }
    }
}
