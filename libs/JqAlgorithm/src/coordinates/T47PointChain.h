#pragma once

#include "coordinates/T47Transformer.h"

namespace JqAlgorithm {

/// Carries the points of rasters, clouds and models between their source plane and the target
/// plane of a T47 set. When the source meridian is not the set's, the way leads through latitude
/// and longitude, with the source plane at projection height 0; else the source plane is the
/// set's own. A set without a meridian counts as having the source's.
///
/// Coordinates are in map order, east first; in results x is the easting and y the northing.
/// Prepared once and immutable: threads may share it.
class T47PointChain {
public:
    /// Throws the sentence for the user when a meridian or the set's plane is unfit.
    T47PointChain(const JqDomain::T47ParameterSet& set, double sourceCentralMeridian);

    bool ChangesMeridian() const { return m_sourcePlane.has_value(); }

    /// The set's meridian; none when its text is empty or the placeholder.
    std::optional<double> TargetCentralMeridian() const { return m_targetMeridian; }

    /// These never throw. The message is empty on success.
    JqDomain::T47TransformResult TransformPointForward(double east, double north,
                                                       double height) const;
    JqDomain::T47TransformResult TransformPointInverse(double east, double north,
                                                       double height) const;

    /// In place, on columns of equal length. Failed points become NaN and are counted.
    std::size_t TransformColumnsForward(std::span<double> east, std::span<double> north,
                                        std::span<double> height) const;
    std::size_t TransformColumnsInverse(std::span<double> east, std::span<double> north,
                                        std::span<double> height) const;

private:
    JqDomain::CoordinateKind SourceKind() const;

    std::optional<double> m_targetMeridian;
    std::optional<GaussKrugerProjector> m_sourcePlane;
    T47Transformer m_forward;
    T47Transformer m_inverse;
};

} // namespace JqAlgorithm
