#pragma once

#include "levelling/Dl502Records.h"

#include <span>
#include <string>
#include <vector>

// The sums of levelling, spirit and trigonometric alike: set-ups are joined to lines by the names
// of their points.
namespace JqAlgorithm {

/// The instrument between two points; in a round trip with its return observation.
struct SetUp {
    std::string station; ///< as the surveyor finds it in the book or the file
    std::string back;
    std::string fore;
    JqDomain::LevellingRun forward;
    JqDomain::LevellingRun backward;
    bool beginsAtMark = false;
    bool endsAtMark = false;      ///< and not at a turning point
    bool hasPointNames = true;    ///< false where every shot has a name of its own
    bool isContradictory = false; ///< its observations differ more than any survey class allows
};

/// What it means that a set-up doesn't begin where the one before ended.
enum class Jump {
    MeansNothing, ///< the sum goes on
    IsDoubtful,   ///< the same, with a remark: a set-up may be missing or too many
    BeginsLine,
    LeavesTurningPoint, ///< begins a line, with a remark on the one before
};
using JumpRule = Jump (*)(const SetUp& before, const SetUp& setUp);

struct LineSums {
    std::vector<JqDomain::LevellingSection> sections;
    std::vector<std::string> warnings; ///< what the sections' remarks say, in a few sentences
};

/// By digits alone. Marks have names.
bool IsTurningPointName(const std::string& pointName);

/// A section ends at each mark, unless the one before ended there too, and at the last set-up. Of
/// a set-up that was measured again only the last observation counts. Two runs between the same
/// marks may differ by `limitAtOneKm` metres times the root of their kilometres, as far as names
/// tell marks from turning points.
LineSums SumSections(std::span<const SetUp> setUps, JumpRule rule, double limitAtOneKm);

/// Each set-up as a section, also those that don't count.
std::vector<JqDomain::LevellingSection> ListSetUps(std::span<const SetUp> setUps, JumpRule rule);

} // namespace JqAlgorithm
