#include "gnss/imports/CosaGpsImport.h"

#include "gnss/NetworkTextFields.h"
#include "text/TextColumns.h"

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;
using JqShared::Trimmed;

namespace {

constexpr std::string_view Heading = "CosaGPS for TGO";

Baseline ReadRecord(const BaselineText& file, std::string_view line)
{
    const auto fields = JqShared::FirstWords<11>(line);
    Require(fields && fields->back().end() == line.end(),
            "科傻基线记录应包含起点、终点、三分量和六个协方差项");
    const auto& [from, to, dx, dy, dz, xx, yy, zz, xy, xz, yz] = *fields;

    Baseline baseline;
    baseline.from = file.Decoded(from);
    baseline.to = file.Decoded(to);
    Require(baseline.from != baseline.to, "科傻基线起终点号无效");
    baseline.delta = {ParseNumberField(dx, "dX"), ParseNumberField(dy, "dY"),
                      ParseNumberField(dz, "dZ")};
    baseline.covariance = {ParseNumberField(xx, "Cxx"), ParseNumberField(xy, "Cxy"),
                           ParseNumberField(xz, "Cxz"), ParseNumberField(yy, "Cyy"),
                           ParseNumberField(yz, "Cyz"), ParseNumberField(zz, "Czz")};
    for (double& value : baseline.covariance)
        value *= 0.0001;
    baseline.source = file.AbsolutePath();
    return baseline;
}

} // namespace

bool IsCosaGpsFile(const BaselineText& file)
{
    return Trimmed(file.Bytes()).starts_with(Heading);
}

Project ImportCosaGpsBaselines(const BaselineText& file)
{
    Project project;
    std::map<std::string, int> idCounts;
    bool headingSeen = false;
    std::uint32_t number = 0;
    for (const std::string_view piece : SplitBytes(file.Bytes(), '\n')) {
        ++number;
        const std::string_view line = Trimmed(piece);
        if (line.empty())
            continue;
        AtLine(number, [&] {
            if (!std::exchange(headingSeen, true))
                return Require(line == Heading, "不是受支持的科傻基线文件");
            Baseline& baseline = project.importedBaselines.emplace_back(ReadRecord(file, line));
            baseline.id = MakeUniqueBaselineId(idCounts, baseline.from, baseline.to);
            baseline.sourceLine = number;
        });
    }
    Require(!project.importedBaselines.empty(), "文件没有科傻基线记录");
    return project;
}

} // namespace JqIO::Gnss
