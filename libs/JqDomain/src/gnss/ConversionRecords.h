#pragma once

#include "coordinates/DeformationRecords.h"
#include "gnss/AdjustmentRecords.h"

// An adjusted network carried to local planes. The controller writes the stamps.
namespace JqDomain::Gnss {

/// Fitted minus known.
struct CommonPointResidual {
    std::string id{};
    double dx = 0; // north
    double dy = 0; // east
    double dh = 0;
    bool hasPlane = false;
    bool hasHeight = false;
};

/// The free network fitted to the controls' targets, in the plane and in height apart.
struct [[nodiscard]] ParameterConversionResult {
    bool valid = false; // at least one of the two was fitted
    bool canceled = false;
    std::uint64_t revision = 0;
    std::string message;
    std::string planeText; // "有效", or why there is no fit
    std::string heightText;
    bool planeFitted = false;
    bool heightFitted = false;
    GaussProjectionSettings settings; // the project's, in the combined form, with what was fitted
    std::vector<CommonPointResidual> residuals;
};

struct ConvertedPointRow {
    std::string id{};
    Triple xyz{}; // of the free network
    Triple geodetic{};
    bool valid = false;
    Triple target{};           // north, east, height
    bool heightFitted = false; // otherwise the target's height is the ellipsoidal one
};

struct [[nodiscard]] FreeNetworkConversionResult {
    bool valid = false;
    bool canceled = false;
    std::uint64_t revision = 0; // of the free network
    std::string message;
    ParameterConversionResult check;
    std::vector<ConvertedPointRow> rows;
};

/// One point on one projection plane. The point that two planes share has a row on each.
struct ProjectionPointRow {
    std::string id{};
    Triple geodetic{};  // as adjusted
    Triple projected{}; // north, east and ellipsoidal height on the plane itself
    Triple plane{};     // north and east after the tie; the height that the deformation is for
    ProjectionDeformation deformation{};
    int planeNumber = 0;   // from 1
    bool boundary = false; // a later plane starts here
};

struct [[nodiscard]] ProjectionPlaneResult {
    bool valid = false;
    bool canceled = false;
    bool onePointOneDirection = false; // the planes are tied to one another
    std::string message;
    std::uint64_t revision = 0;
    std::uint64_t sourceStamp = 0; // which adjustment result it comes from; 0: none
    AdjustmentMode mode = AdjustmentMode::Free;
    ProjectionPlaneSettings settings; // as used, with the planes that were generated
    std::vector<ProjectionPointRow> rows;
    std::vector<double> maxDeformation; // of each plane: the largest absolute total, cm/km
    std::vector<double> rotation;       // of each plane, in radians; 0 when it isn't tied
};

/// Which of a common point's two switches a fit goes by.
enum class CommonPointFitKind { Plane = 0, Height = 1 };

struct [[nodiscard]] CommonPointTable {
    bool ok = false; // there is a row
    std::vector<CommonPointRow> rows;
    std::string summary;
};

} // namespace JqDomain::Gnss
