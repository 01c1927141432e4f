#include "ErrorText.h"
#include "gnss/exports/ResultExports.h"
#include "gnss/exports/ResultFiles.h"

namespace JqIO::Gnss {
namespace {

constexpr char Head[] = R"(#frame=CGCS2000
#epoch=2026.67
#reference=A,6378137,0,0
)";

constexpr char Baselines[] = R"(id,from,to,dx,dy,dz,cxx,cxy,cxz,cyy,cyz,czz
AB,A,B,100,50,20,0.0001,0,0,0.0001,0,0.0001
BC,B,C,120,30,10,0.0001,0,0,0.0001,0,0.0001
AC,A,C,220.03,80,30,0.0001,0,0,0.0001,0,0.0001
)";

constexpr char Controls[] =
    R"(id,x,y,z,mode,sigma_h,sigma_v,horizontal,vertical,source,precision_source
A,6378137,0,0,weighted,0.03,0.04,1,1,合成例题,解析验证用独立标准差
)";

constexpr char SevenColumnControls[] = R"(点号,纬度B,经度L,大地高h,北坐标X,东坐标Y,高程H
A,000:00:00N,000:00:00E,0,0,500000,0
)";

constexpr char Explanation[] = R"(这是赤道附近的合成三角网，不是实测或厂家验收数据。
依次导入两份 CSV，先算自由网再算带权约束。等权自由网 AB 的 X 残差为 +0.01 m，BC 为 +0.01 m，AC 为 -0.01 m；单位权中误差为 1。
CSV 使用 UTF-8，坐标和基线单位 m，完整地心 XYZ 协方差单位 m²。横向标准差同时用于当地东、北分量，竖向用于天分量；缺少标准差时默认自动估权，须有至少 4 个分布合理的同名控制点及足够冗余；本三角网示例采用提供的手工标准差。
)";

} // namespace

std::string WriteExampleData(const std::string& folder)
{
    return JqShared::ErrorTextOf([&] {
        WriteResultFiles(folder,
                         {{"基线示例.csv", std::string(Head) + Baselines},
                          {"控制点示例.csv", std::string(Head) + Controls},
                          {"七列控制点示例.csv", SevenColumnControls},
                          {"例题说明.txt", Explanation}},
                         FolderRule::MayHoldOtherFiles);
    });
}

} // namespace JqIO::Gnss
