#pragma once

#include "coordinates/SourceCoordinates.h"
#include "coordinates/T47Transformer.h"

namespace JqAlgorithm {

/// None when the set's text is empty or the placeholder. Throws "T47 中央子午线格式无效".
std::optional<double> T47CentralMeridian(const JqDomain::T47ParameterSet& set);

/// The plane that the set leads to; a set without a meridian has the source's. Throws as above.
JqDomain::GaussProjectionSettings TargetPlane(const JqDomain::T47ParameterSet& set,
                                              const JqDomain::SourceCoordinates& source);

/// The plane of data that the set converts without a change of plane: before a datum shift it lies
/// on the source ellipsoid. Throws as above.
JqDomain::GaussProjectionSettings OwnSourcePlane(const JqDomain::T47ParameterSet& set,
                                                 const JqDomain::SourceCoordinates& source);

/// What a conversion must still be told about its data, as a sentence for the user; empty when it
/// can start. Throws as above.
std::string MissingSourceDetail(const JqDomain::T47ParameterSet& set,
                                const JqDomain::SourceCoordinates& source);

/// Whether data on the set's meridian may lie on its own plane as well as on the ordinary one.
/// Throws as above.
bool LeavesSourcePlaneOpen(const JqDomain::T47ParameterSet& set, double sourceCentralMeridian);

/// Carries the points of rasters, clouds and models between their source plane and the target
/// plane of a T47 set. From the ordinary plane of a meridian the way leads through latitude and
/// longitude, unless the set's own plane is the same; from the set's plane it is direct. A set
/// without a meridian counts as having the source's.
///
/// Coordinates are in map order, east first; in results x is the easting and y the northing.
/// Prepared once and immutable: threads may share it.
class T47PointChain {
public:
    /// Throws the sentence for the user when a meridian or the set's plane is unfit, or when a
    /// detail of the source is missing.
    T47PointChain(const JqDomain::T47ParameterSet& set, const JqDomain::SourceCoordinates& source);

    /// Whether the source lies on another plane than the set's, so that a grid changes its shape.
    bool ChangesPlane() const { return m_sourcePlane.has_value(); }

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

    std::optional<GaussKrugerProjector> m_sourcePlane;
    T47Transformer m_forward;
    T47Transformer m_inverse;
};

} // namespace JqAlgorithm
