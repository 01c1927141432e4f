#pragma once

#include <array>

// The numbers by which the baseline solution was tuned. "By trial" names those that
// `Benchmark.fixes` chose. The others are as old as the solver: the reason says what each is for,
// not that no other would do better. docs/solver.md tells how to judge a change.
//
// What makes a finished fix doubtful stands in ModeCascades.cpp, and what counts as a jump of a
// moving receiver's phases in PhaseJumps.cpp. Lengths are in metres and times in seconds.

namespace mostrane::tuning {

// GLONASS. Receivers of two makers shift its phases from channel to channel, and only part of that
// is a bias rate.

inline constexpr std::array FloatGlonassWeight = {0.4, 0.6}; // by frequency
/// Less than in the float solution: a wrong integer is no longer free to give way.
inline constexpr double FixedGlonassWeight = 0.1;
/// In metres per megahertz. By trial: it leaves room for two makers, but not for whole cycles.
inline constexpr double BiasRateSigma = 0.02;
/// By trial: so many other ambiguities suffice for the integer search.
inline constexpr int EnoughWithoutGlonass = 5;
/// In sigmas: of phase less code at the reference, whose mean gives its ambiguity.
inline constexpr double CodeOutlier = 3.5;
/// A reference has two thirds of the period's epochs, or of the most that any satellite has.
inline constexpr double GlonassReferenceDivisor = 1.5;

// Geostationary satellites. They hardly move, so their reflections last for hours and their
// ambiguities can't be told from the position.

/// As if their noise were 1.2 times that of others. Triple and fixed solution.
inline constexpr double GeostationaryVariance = 1.44;
/// In the triple differences only one that fits gets it: the others have lost weight already.
inline constexpr double FittingWeight = 0.8;
/// In the float solution, until the position has settled.
inline constexpr double EarlyGeostationaryWeight = 0.01;
/// Their reflections don't average out, however long the session is.
inline constexpr double FixedGeostationaryWeight = 0.4;
/// The pass from which on it counts as settled. No earlier one may be the last: the integer search
/// would see ambiguities with next to no weight as almost free.
inline constexpr int SettledPass = 2;

// Systems that can be spared. With so many arcs of GPS and of BDS the other two add little but the
// offsets of their own signals.

inline constexpr int PlentyOfArcs = 7;
inline constexpr double SparedGlonassWeight = 0.01;
inline constexpr double SparedGalileoWeight = 0.1;

// The noise of a phase in the fixed solution.

/// Reflections included.
inline constexpr double ZenithSigma = 0.004;
inline constexpr double GlonassZenithSigma = 0.006;
/// Added to the sine of the elevation by which the sigma grows, so that it stays finite.
inline constexpr double HorizonSine = 0.02;
/// What the air adds per metre of baseline.
inline constexpr double DistanceSigma = 5e-8;

// Robust weights. Residuals are measured by a scale that follows their RMS from pass to pass. Up to
// the first number of scales an observation has its full weight; the caller's outlier factor says
// where it has none.

inline constexpr double TripleFullWeight = 2.5;
inline constexpr std::array FloatFullWeight = {3.0, 2.0}; // by frequency
inline constexpr double FixedFullWeight = 2;
// At first the position may be off, and nearly everything must pass.
inline constexpr double FirstTripleScale = 35;
inline constexpr double FirstFloatScale = 10;
inline constexpr double FirstFixedScale = 5;
// Later ones stay above the noise, or sound observations would go with every pass.
inline constexpr double LeastTripleScale = 0.015;
inline constexpr double LeastEarlyFloatScale = 0.01; // while the ambiguities still move
inline constexpr double LeastFloatScale = 0.004;
inline constexpr int LateFloatPass = 4; // the first that may go down to it
inline constexpr double LeastFixedScale = 0.003;
/// Residuals of three cycles are no noise to measure outliers by.
inline constexpr double LargestScale = 0.6;

// When the passes end: once the rover moves by less. Combinations with more noise settle later.

/// Of 600 simulated adjustments nine in ten settle within four passes, and one in fifty not within
/// ten.
inline constexpr int MostPasses = 10;
inline constexpr double TripleStep = 0.003;
inline constexpr double FloatStep = 0.005;
inline constexpr double FloatPairStep = 0.01; // both frequencies
inline constexpr double FloatWideLaneStep = 0.03;
inline constexpr double FixedStep = 0.001;
inline constexpr double FixedWideLaneStep = 0.005;

// Cycle slips, in cycles.

/// Smaller jumps are noise, however calm the satellite was.
inline constexpr double LeastSlipThreshold = 0.2;
/// A jump this near to a whole number is repaired.
inline constexpr double RepairTolerance = 0.3;
/// When the threshold changes by less, another pass would find the same slips.
inline constexpr double SettledThreshold = 0.001;
/// Over a gap of more epochs and more seconds than these the ionosphere may pass for a cycle.
inline constexpr int LongGapEpochs = 5;
inline constexpr double LongGap = 120;

// Arcs that the float solution drops.

/// Epochs; the caller may ask for more. Fewer say nothing of an arc's noise.
inline constexpr int ShortestArc = 6;
/// With more outliers than one in so many, the arc has more wrong with it than single epochs.
inline constexpr int UsedPerRejected = 10;
/// Two cycles of any carrier: no constant explains such residuals.
inline constexpr double LargestArcRms = 0.5;
inline constexpr double LargestWideLaneArcRms = 1.72;

// The integer search.

/// Three coordinates fit any three integers.
inline constexpr int FewestAmbiguities = 4;
/// For the fixed solution: those of six satellites, or both of five.
inline constexpr int FewestFixed = 5, FewestFixedOfPairs = 8;
/// Its time grows with the third power of their number.
inline constexpr int MostAmbiguities = 300;
/// By trial: of 40 ambiguities some searches end after 280,000 steps. Few take longer, and a
/// hopeless one must end too.
inline constexpr int MostSearchSteps = 300'000;
/// Degrees. By trial: a higher limit does harm. Where few ambiguities are left, wrong integers pass
/// the ratio test too.
inline constexpr double LowestSearched = 15;
/// Of two arcs of a satellite that begin within this time, only the longer is searched.
inline constexpr double SameArcTime = 5400;
/// An arc with this multiple of the whole solution's RMS, or of the least RMS, is left out.
inline constexpr double DoubtfulArcFactor = 1.43;
inline constexpr double LeastRms = 0.015;
/// By trial: the more low satellites are dropped for the ratio's sake, the easier wrong integers
/// pass. At most this share goes, and so many ambiguities stay.
inline constexpr double LargestDroppedShare = 0.2;
inline constexpr int FewestAfterDropping = 10;
/// Below it half cycles are tried, which some receivers leave in their phases.
inline constexpr double SureRatio = 2;
/// From here on an ambiguity may stand between two whole cycles.
inline constexpr double HalfCycleFraction = 0.3;
/// Ambiguities outside the search are rounded when they are this near; the wide lane's long wave
/// bears more.
inline constexpr double RoundingTolerance = 0.2;
inline constexpr double WideLaneRoundingTolerance = 0.4;
/// A pair contradicts its wide lane when their integers differ: this only takes up rounding errors.
inline constexpr double SameInteger = 0.05;
/// Perfect data have no finite ratio.
inline constexpr double LargestRatio = 99;

// The choice of the mode, and the air.

/// The ionosphere is rougher in the tropics, so one frequency reaches less far there. Degrees of
/// latitude, and the longest baseline of mode L1.
inline constexpr double InnerTropics = 20, Tropics = 23.5;
inline constexpr double InnerTropicsReach = 5000, TropicsReach = 6000;
/// Of the satellites with a first frequency. Some receivers track the second of a few only.
inline constexpr double TwoFrequencyShare = 0.8;
/// No model knows the day's air over such a height, so its delay must be estimated.
inline constexpr double SteepRise = 80;
/// Over such a length the weather differs at the same height.
inline constexpr double CommonWeather = 20000;
/// In less time the satellites move too little to expose wrong integers.
inline constexpr int ShortSession = 3600;
/// The delay changes within hours. A shorter rest than the tail joins the span before.
inline constexpr double DelaySpan = 3600, ShortestDelayTail = 600;
/// Between the delays of the two stations. No weather does that.
inline constexpr double LargestDelayDifference = 0.5;
/// The rest of a session is a period of its own only with this share of a whole one...
inline constexpr double ShortestPeriodShare = 0.2;
/// ...and this multiple of the fewest epochs, unless they are as far apart as `SparseInterval`.
inline constexpr int TailEpochs = 5;
inline constexpr double SparseInterval = 59.5; // a minute, less the drift of a receiver's clock

// Whether the receivers stood still. By trial, with `Benchmark.moves`.

inline constexpr double ShortestStep = 14.5; // seconds between the epochs that are compared
/// With fewer there is no telling which unrest is usual.
inline constexpr int FewestSteps = 10;
/// Of an epoch, and of a step, whose double differences are fewer. Less fits any motion.
inline constexpr int FewestPhases = 6, FewestChanges = 5;
/// In multiples of the session's usual unrest: from there on a step may be a move. Lower, and a
/// disturbed ionosphere is taken for one.
inline constexpr double MoveUnrest = 3.5;
/// The pairs of epochs around it, each a step wider than the one before. Few disturbances last
/// through the half of them.
inline constexpr std::size_t PairsAroundMoment = 5;
/// By how much a move must explain them better than rest, as a logarithm: it has three coordinates
/// and a choice of integers to fit them. Of single-frequency receivers at rest none reached it, of
/// those that moved nearly all.
inline constexpr double MoveEvidence = 20;
/// By how much one way must explain them better than others to be named: 19 of 20 are then right.
inline constexpr double WayEvidence = 15;
/// Of one double difference, on average: a way that fits worse isn't known, whatever other ways do.
inline constexpr double LargestMeanMisfit = 3;
/// By so much the ranges of few satellites may put a rover off that was only knocked.
inline constexpr double RoughRanges = 10;
/// After which phases still tell whether a receiver is back on its mark. In seconds: later the air
/// has changed them too much.
inline constexpr double LongestAbsence = 900;
inline constexpr int ComparedSteps = 100;    // to learn what is usual over a longer time
inline constexpr double LeastUnrest = 0.001; // of perfect phases
/// Between two places that count as one: 5 cm, less the noise of their distance.
inline constexpr double SamePlace = 0.045;
/// The solution bears it when the receiver was elsewhere for such a share of the time, as after the
/// work is done: of 855 fixes none was more than 4 cm off.
inline constexpr double HarmlessAbsence = 0.2;
/// Where it stood for less, and from where it was taken farther than a knock moves it, was no mark.
inline constexpr double ShortStay = 0.1;
/// Whoever stumbles over a tripod moves it by less, or sets it up again.
inline constexpr double FarthestKnock = 5;
/// The solution's place is better known than one that ranges put so near to it. Beyond the other
/// distance they are damaged.
inline constexpr double NearByRanges = 1, FarByRanges = 100'000;

// The position from ranges alone.

/// The clocks in the records of BDS and GLONASS belong to other signals than the ones used, which
/// costs metres.
inline constexpr double ForeignClockTrust = 0.1;
/// In multiples of the typical misfit: there a range counts half.
inline constexpr double HalfTrustedMisfit = 3;
inline constexpr double LeastMisfit = 1; // of ranges without noise
/// Beyond these the ranges contradict each other, or leave the position open.
inline constexpr double LargestMisfit = 50, LargestDilution = 20;
/// Of some 10 degrees. Below, the air's delay no longer grows with one by the sine.
inline constexpr double LowestSine = 0.17;
inline constexpr double UsualHumidity = 0.7; // nobody has measured it

/// No receiver has so little noise, and no two antennas stand so near: the data are those of one
/// antenna, or made up.
inline constexpr double Nothing = 0.0001;

} // namespace mostrane::tuning
