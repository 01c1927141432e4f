#pragma once

#include "InputOutputPaths.h"
#include "TextFileRecords.h"
#include "levelling/Dl502Records.h"
#include "levelling/TriangleHeightRecords.h"

#include <span>

namespace JqIO {

/// Instrument files in UTF-8 or GBK, and the handbooks made from them. Saving creates the folder,
/// and leaves an older file whole when it fails. Failures are in the results, where there is one.
class TriangleHeightFileRepository {
public:
    static JqDomain::TextFileContent ReadTextFile(const std::string& path);
    static JqDomain::TextFileSaveResult SaveTextFile(const JqDomain::TextFileSaveRequest& request);

    /// Writes nothing when the input holds no record.
    static JqDomain::HvsConversionResult ConvertGt3ToHvs(const JqDomain::InputOutputPaths& paths);

    /// From the handbook table that comes with calculation data.
    static JqDomain::ServiceRunResult WriteObservationBook(const JqDomain::InputOutputPaths& paths);

    /// Uses the input path only. A file without readings is no failure.
    static JqDomain::Dl502ReadResult ReadDl502File(const JqDomain::InputOutputPaths& paths);
    /// Throws when it can't be saved.
    static void WriteLevellingBook(const std::string& path, const JqDomain::LevellingBook& book);

    /// Nothing for a file that can't be read. Appends to `logLines` what is odd in the file.
    static std::vector<JqDomain::TriangleHeightObservation>
    ReadGt3Observations(const std::string& path, std::vector<std::string>& logLines);
    /// Returns the rows below the captions of the station sheet. Throws as `WriteLevellingBook`.
    static int WriteTriangleHeightBook(const std::string& path,
                                       std::span<const JqDomain::StationBookRow> rows,
                                       std::span<const JqDomain::LevellingSection> sections);
    /// As `ReadGt3Observations`.
    static std::vector<JqDomain::TriangleHeightObservation>
    ReadHvsObservations(const std::string& path, std::vector<std::string>& logLines);
};

} // namespace JqIO
