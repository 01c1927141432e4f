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
    bool beginsAtMark = false; ///< and not at a turning point
    bool endsAtMark = false;
    bool hasPointNames = true;    ///< false where every shot has a name of its own
    bool isContradictory = false; ///< its observations differ more than any survey class allows
};

/// What it means when two set-ups in a row have one back point and different fore points.
enum class SharedBackPoint {
    IsOnTheWay,  ///< both count: simulated lines are made so
    IsDoubtful,  ///< both count, with a remark: the first turning point may have been given up
    LeavesALine, ///< the second doesn't go on from the first
};

struct LineSums {
    std::vector<JqDomain::LevellingSection> sections;
    std::vector<std::string> warnings; ///< what the sections' remarks say, in a few sentences
};

/// By digits alone. Marks have names.
bool IsTurningPointName(const std::string& pointName);

/// A section ends at each mark, unless the one before ended there too, and at the last set-up. Of
/// a set-up that was measured again only the last observation counts. Where a turning point isn't
/// the one before, a set-up may be missing or too many: the sum goes on, with a remark. So has a
/// section that ends at a turning point before another line.
LineSums SumSections(std::span<const SetUp> setUps, SharedBackPoint shared);

/// Each set-up as a section, also those that don't count.
std::vector<JqDomain::LevellingSection> ListSetUps(std::span<const SetUp> setUps,
                                                   SharedBackPoint shared);

} // namespace JqAlgorithm
