#pragma once

#include "gnss/AntennaHeights.h"

// Gives observations their antenna type, at import or by the user's choice, and keeps the library
// of types. The height conversions themselves are in AntennaHeights.h. What fails throws the user's
// message and leaves the file as it was.
namespace JqService::Gnss {

/// Converts a newly read receiver file's height when its receiver names exactly one antenna of the
/// library. A height that can't be converted so is left for the user to confirm.
void ApplyImportAntennaHeight(JqDomain::Gnss::ObservationFile& file,
                              const std::vector<JqDomain::Gnss::AntennaModel>& library);

/// Changes the type, and converts the measured heights of the file and its record points anew.
void ApplyAntennaModelToObservation(JqDomain::Gnss::ObservationFile& file,
                                    const JqDomain::Gnss::AntennaModel& model);

/// An antenna whose numbers were corrected, and the files whose heights are still of the old ones.
struct CorrectedAntenna {
    JqDomain::Gnss::AntennaModel model;
    std::vector<std::string> fileIds;
};
/// Those that are `before` as they are `after` have been asked about.
std::vector<CorrectedAntenna>
FindCorrectedAntennas(const std::vector<JqDomain::Gnss::ObservationFile>& files,
                      const std::vector<JqDomain::Gnss::AntennaModel>& before,
                      const std::vector<JqDomain::Gnss::AntennaModel>& after);

/// The height that windows show: upwards for a receiver's file, else the offset's length.
double ObservationAntennaHeight(const JqDomain::Gnss::ObservationFile& file);

/// The library beside the program, which an empty path below stands for.
std::string AntennaLibraryPathText();
std::string AntennaLibraryFileVersion(const std::string& path = {});

/// Refuses when the file is no longer the version that was loaded.
void SaveAntennaLibrary(const std::vector<JqDomain::Gnss::AntennaModel>& models,
                        const std::string& expectedVersion, const std::string& path = {});

} // namespace JqService::Gnss
