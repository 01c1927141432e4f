#include "trajectory/SolvedEpochs.h"

#include "Errors.h"
#include "OrderStatistics.h"
#include "gnss/Matrix3.h"
#include "gnss/observations/FileCursor.h"
#include "gnss/results/PpkTrajectoryReader.h"
#include "text/TextColumns.h"
#include "trajectory/RinexText.h"

namespace Gorvath {
namespace {

using namespace JqAlgorithm::Gnss;

/// Few satellites leave the position open even with the right integers. With the suite's settings
/// RTKLIB's sigmas are some five times the errors.
constexpr double LargestSigma = 0.25;
/// Positions farther apart come from different integers.
constexpr double SameIntegers = 0.10;

SolvedEpoch ParseLine(std::string_view line)
{
    const auto epoch = JqIO::Gnss::ParseTrajectoryLine(line);
    SolvedEpoch solved{epoch.time, {epoch.x, epoch.y, epoch.z}, epoch.status};
    if (const auto words = JqShared::FirstWords<15>(line)) {
        const auto number = [&](std::size_t place) {
            return JqShared::FieldAs<double>((*words)[place]).value_or(0);
        };
        solved.satellites = int(number(6));
        solved.sigmas = {number(7), number(8), number(9)};
        solved.ratio = number(14);
        if (solved.IsFixed() && Length(solved.sigmas) > LargestSigma)
            solved.status = SolvedEpoch::Float;
    }
    return solved;
}

/// Integers that are wrong by metres pass the ratio test where there are few satellites and the
/// ionosphere is disturbed. The other direction's float solution shows it. That one may itself be
/// off by a metre more than its sigmas say.
bool Contradicts(const SolvedEpoch& floating, const SolvedEpoch& fixed)
{
    return Length(fixed.position - floating.position) > 1 + 2 * Length(floating.sigmas);
}

SolvedEpoch Merge(const SolvedEpoch& a, const SolvedEpoch& b)
{
    if (a.IsFixed() != b.IsFixed()) {
        const auto& [fixed, floating] = a.IsFixed() ? std::tie(a, b) : std::tie(b, a);
        return Contradicts(floating, fixed) ? floating : fixed;
    }
    if (!a.IsFixed())
        return Length(a.sigmas) <= Length(b.sigmas) ? a : b;
    SolvedEpoch mean = a;
    mean.position = 0.5 * (a.position + b.position);
    mean.satellites = std::min(a.satellites, b.satellites);
    mean.ratio = std::min(a.ratio, b.ratio);
    if (Length(a.position - b.position) > SameIntegers)
        mean.status = SolvedEpoch::Float;
    return mean;
}

} // namespace

std::vector<SolvedEpoch> ReadSolvedEpochs(const QString& path)
{
    std::vector<SolvedEpoch> epochs;
    if (!QFile::exists(path))
        return epochs;
    JqIO::Gnss::FileCursor file(path.toStdString(), "无法读取 PPK 轨迹");
    while (!file.AtEnd()) {
        const std::string_view line = file.ReadLine();
        Require(line.ends_with('\n'), "解算结果不完整，请检查磁盘空间"); // RTKLIB doesn't notice
        if (const auto text = JqShared::Trimmed(line); !text.empty() && !text.starts_with('%'))
            epochs.push_back(ParseLine(text));
    }
    std::ranges::sort(epochs, {}, &SolvedEpoch::time);
    const auto repeated = std::ranges::unique(epochs, {}, &SolvedEpoch::time);
    epochs.erase(repeated.begin(), repeated.end());
    return epochs;
}

std::vector<SolvedEpoch> MergeDirections(const std::vector<SolvedEpoch>& forward,
                                         const std::vector<SolvedEpoch>& backward)
{
    std::vector<SolvedEpoch> merged;
    auto a = forward.begin(), b = backward.begin();
    while (a != forward.end() || b != backward.end()) {
        if (b == backward.end() || (a != forward.end() && a->time < b->time))
            merged.push_back(*a++);
        else if (a == forward.end() || b->time < a->time)
            merged.push_back(*b++);
        else
            merged.push_back(Merge(*a++, *b++));
    }
    return merged;
}

std::vector<SolvedEpoch> AgreeingFixes(std::vector<SolvedEpoch> epochs)
{
    std::erase_if(epochs, [](const SolvedEpoch& epoch) { return !epoch.IsFixed(); });
    const std::size_t fixed = epochs.size();
    Triple middle{};
    for (int axis = 0; axis < 3; ++axis) {
        std::vector<double> coordinates;
        for (const SolvedEpoch& epoch : epochs)
            coordinates.push_back(epoch.position[axis]);
        middle[axis] = JqAlgorithm::MedianOf(std::move(coordinates));
    }
    std::erase_if(epochs, [&](const SolvedEpoch& epoch) {
        return Length(epoch.position - middle) > SameIntegers;
    });
    if (2 * epochs.size() <= fixed)
        epochs.clear();
    return epochs;
}

void WriteTrajectory(const QString& path, const std::vector<SolvedEpoch>& epochs)
{
    TextOutput file(path);
    file.Add("%% GPS time, X, Y, Z (m), 1: fixed 2: float, satellites, sigmas (m), ratio\n");
    for (const SolvedEpoch& epoch : epochs) {
        const std::int64_t milliseconds = std::llround(epoch.time * 1000);
        const CalendarTime t = ToCalendar(milliseconds / 1000);
        file.Add("%04d/%02d/%02d %02d:%02d:%02d.%03d %14.4f %14.4f %14.4f %d %2d", t.year, t.month,
                 t.day, t.hour, t.minute, t.second, int(milliseconds % 1000), epoch.position[0],
                 epoch.position[1], epoch.position[2], epoch.status, epoch.satellites);
        file.Add(" %.4f %.4f %.4f %.1f\n", epoch.sigmas[0], epoch.sigmas[1], epoch.sigmas[2],
                 epoch.ratio);
    }
    file.Close();
}

} // namespace Gorvath
