#include "gnss/results/PpkTrajectoryReader.h"

#include "Errors.h"
#include "gnss/GpsTime.h"
#include "gnss/observations/FileCursor.h"
#include "jobs/Progress.h"
#include "text/TextColumns.h"

namespace JqIO::Gnss {
namespace {

using JqDomain::Gnss::TrajectoryEpoch;
using JqShared::FieldAs;
using JqShared::FirstWords;
using JqShared::Trimmed;

/// In the shape, '0' stands for any digit and every other character for itself.
bool HasShape(std::string_view text, std::string_view shape)
{
    return std::ranges::equal(text, shape, [](char c, char wanted) {
        return wanted == '0' ? c >= '0' && c <= '9' : c == wanted;
    });
}

int Digits(std::string_view text, std::size_t offset, std::size_t count)
{
    return FieldAs<int>(text.substr(offset, count)).value_or(0);
}

double ReadTime(std::string_view date, std::string_view time)
{
    Require(HasShape(date, "0000/00/00") && HasShape(time, "00:00:00.000"), "PPK 轨迹时标无效");
    const auto minute = JqDomain::Gnss::CalendarToSeconds(Digits(date, 0, 4), Digits(date, 5, 2),
                                                          Digits(date, 8, 2), Digits(time, 0, 2),
                                                          Digits(time, 3, 2));
    const int second = Digits(time, 6, 2);
    Require(minute && second < 60, "PPK 轨迹时标无效");
    return ((*minute + second) * 1000 + Digits(time, 9, 3)) / 1000;
}

} // namespace

TrajectoryEpoch ParseTrajectoryLine(std::string_view line)
{
    const auto words = FirstWords<7>(line);
    Require(words.has_value(), "PPK 轨迹列数无效");
    const double time = ReadTime((*words)[0], (*words)[1]);
    const auto x = FieldAs<double>((*words)[2]);
    const auto y = FieldAs<double>((*words)[3]);
    const auto z = FieldAs<double>((*words)[4]);
    Require(x && y && z, "PPK 轨迹坐标无效");
    const auto status = FieldAs<int>((*words)[5]);
    Require(status.has_value(), "PPK 轨迹状态无效");
    return {time, *status, *x, *y, *z};
}

std::vector<TrajectoryEpoch> ReadPpkTrajectory(const std::string& path,
                                               const std::function<bool()>& canceled)
{
    FileCursor file(path, "无法读取 PPK 轨迹");
    std::vector<TrajectoryEpoch> epochs;
    while (!file.AtEnd()) {
        JqShared::ThrowIfCanceled(canceled, "轨迹加载已取消");
        const std::string_view line = Trimmed(file.ReadLine());
        if (!line.empty() && !line.starts_with('%'))
            epochs.push_back(ParseTrajectoryLine(line));
    }
    return epochs;
}

} // namespace JqIO::Gnss
