#pragma once

#include "coordinates/CoordinateKindConverter.h"
#include "coordinates/ParameterSteps.h"
#include "coordinates/T47Records.h"
#include "coordinates/ZoneNumber.h"

#include <variant>

namespace JqAlgorithm {

/// One direction of a T47 set between two kinds of coordinates, prepared once. The kinds describe
/// input and output; `inverse` only selects the parameters. It keeps no reference to the set and
/// is immutable: threads may share it.
class T47Transformer {
public:
    /// A set that can't transform is no error here: every point then fails. Throws the sentence
    /// for the user when a projection is needed and the set's meridian or plane is unfit.
    T47Transformer(const JqDomain::T47ParameterSet& set, JqDomain::CoordinateKind sourceKind,
                   JqDomain::CoordinateKind targetKind, bool inverse);

    /// Null on success, else one of the messages of `T47TransformResult`; `result` is then left
    /// as it was. A fit refuses points whose zone number isn't that of its plane. Throws the
    /// projection's sentence for a point outside the zone.
    const char* Transform(const JqDomain::UCoordinatePoint& point,
                          JqDomain::UCoordinatePoint& result) const;

    /// Returns the number of failed points, those outside the zone included.
    std::size_t TransformColumns(PointColumns points) const;

private:
    struct Steps {
        CoordinateKindConverter input;
        std::variant<PlaneFitStep, SevenParameterStep> parameters;
        CoordinateKindConverter output;
        ZoneExtent plane; ///< where the parameters act; before them, or after them in reverse
    };
    std::optional<Steps> m_steps;
    bool m_inverse;
};

/// Whether the set is usable and of a model that T47 transforms know: 4, 7 or 2000.
bool CanTransform(const JqDomain::T47ParameterSet& set);

/// Seven parameters between geocentric coordinates, not between planes.
bool IsGeocentricModel(const JqDomain::T47ParameterSet& set);

/// The sentence for a conversion or a fit that lacks its central meridian.
inline constexpr char MissingMeridianMessage[] = "请先输入中央子午线";

/// The text that stands for "not set" is no meridian.
bool HasCentralMeridian(const JqDomain::T47ParameterSet& set);

/// Whether the conversion enters or leaves the set's plane.
bool NeedsProjection(const JqDomain::T47ParameterSet& set, JqDomain::CoordinateKind sourceKind,
                     JqDomain::CoordinateKind targetKind);

/// The plane that a set projects onto. Throws "T47 中央子午线格式无效".
JqDomain::GaussProjectionSettings T47ProjectionSettings(const JqDomain::T47ParameterSet& set);

/// For a single point; loops keep a `T47Transformer`. Throws as it does.
bool ApplyT47Transform(const JqDomain::T47ParameterSet& set, JqDomain::CoordinateKind sourceKind,
                       JqDomain::CoordinateKind targetKind, const JqDomain::UCoordinatePoint& point,
                       bool inverse, JqDomain::UCoordinatePoint& result);

} // namespace JqAlgorithm
