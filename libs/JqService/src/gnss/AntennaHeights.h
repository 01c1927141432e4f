#pragma once

#include "gnss/AntennaRecords.h"
#include "gnss/ObservationRecords.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// From the height that was taped in the field to an observation's antenna offset. The file's
// snapshot keeps the antenna's numbers as they were used, so later edits of the library don't
// change a project. A conversion that fails throws the user's message and leaves the file as it
// was.
namespace JqService::Gnss {

/// Where the height was measured to. Snapshots hold these numbers.
enum class AntennaHeightMethod : unsigned { Bottom = 0, Slant = 1, PhaseCenter = 2 };

/// In metres. Whoever typed 1458, or wrote it into a header, meant millimetres.
inline constexpr double TallestMast = 100;

/// Part of a receiver file's status until its height is set.
inline constexpr std::string_view UnconfirmedHeightNote = "；待确认量高方式和天线高";

const char* AntennaHeightMethodText(AntennaHeightMethod method);
/// The method that a stored text names, if any.
std::optional<AntennaHeightMethod> FindMeasuringMethod(std::string_view text);
/// The same; throws the user's message when it names none.
AntennaHeightMethod MeasuringMethodFromText(std::string_view text);

struct AntennaHeights {
    double bottom = 0;
    double phaseCenter = 0;
};

AntennaHeights BottomAndPhaseCenterHeights(const JqDomain::Gnss::AntennaModel& model,
                                           AntennaHeightMethod method, double measured);

/// A receiver's file takes the height as its offset upwards; any other as the length of its offset.
void SetPhaseCenterAntennaHeight(JqDomain::Gnss::ObservationFile& file, double height);

/// One conversion with its snapshot. It sets the offset of a receiver's file only.
void ApplyPhaseCenterSnapshot(JqDomain::Gnss::ObservationFile& file,
                              const JqDomain::Gnss::AntennaModel& model, AntennaHeightMethod method,
                              double measured);

/// The height of the antenna reference point. `frequency` says whose phase centre was measured to.
double ArpHeightFromMeasured(const JqDomain::Gnss::AntennaModel& model, AntennaHeightMethod method,
                             double measured, const std::string& frequency = {});

/// One conversion to the antenna reference point, with its snapshot.
void ApplyReferencePointSnapshot(JqDomain::Gnss::ObservationFile& file,
                                 const JqDomain::Gnss::AntennaModel& model,
                                 AntennaHeightMethod method, double measured,
                                 const std::string& frequency = {});

/// Converts the file's height, and each record point's own. A phase-centre height needs no model.
void ApplyMeasuredAntennaHeight(JqDomain::Gnss::ObservationFile& file,
                                const JqDomain::Gnss::AntennaModel* model,
                                AntennaHeightMethod method, double measured,
                                bool sameMethodForRecordPoints);

/// The file without record points, and with the heights of this one.
JqDomain::Gnss::ObservationFile
RecordPointHeightView(const JqDomain::Gnss::ObservationFile& file,
                      const JqDomain::Gnss::ObservationOccupation& point);
void StoreRecordPointHeights(JqDomain::Gnss::ObservationOccupation& point,
                             const JqDomain::Gnss::ObservationFile& view);

/// Settles the method codes that were unknown when an older project was written. Never throws.
void ConfirmHcnPointRecordMethods(JqDomain::Gnss::ObservationFile& file);

JqDomain::Gnss::AntennaModel ReadAntennaSnapshotModel(const JqDomain::Gnss::ObservationFile& file);

/// The snapshot for processing: one without calibration gets the band offsets of the same antenna
/// in the library, or else in the shipped defaults.
std::string RefreshAntennaSnapshot(const JqDomain::Gnss::ObservationFile& file,
                                   const std::vector<JqDomain::Gnss::AntennaModel>& library);

/// An empty path is the library beside the program.
std::vector<JqDomain::Gnss::AntennaModel> LoadAntennaLibrary(const std::string& path = {});

} // namespace JqService::Gnss
