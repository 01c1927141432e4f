#pragma once

#include "InputOutputPaths.h"
#include "TextFileRecords.h"
#include "levelling/Dl502Records.h"
#include "levelling/TriangleHeightRecords.h"

#include <span>

namespace JqIO {

class ITriangleHeightFileRepository {
public:
    virtual ~ITriangleHeightFileRepository() = default;

    virtual JqDomain::TextFileContent ReadTextFile(const std::string& path) const = 0;
    virtual JqDomain::TextFileSaveResult
    SaveTextFile(const JqDomain::TextFileSaveRequest& request) const = 0;

    /// Writes nothing when the input holds no record.
    virtual JqDomain::HvsConversionResult
    ConvertGt3ToHvs(const JqDomain::InputOutputPaths& paths) const = 0;

    /// From the handbook table that comes with calculation data.
    virtual JqDomain::ServiceRunResult
    WriteObservationBook(const JqDomain::InputOutputPaths& paths) const = 0;

    /// Uses the input path only. A file without readings is no failure.
    virtual JqDomain::Dl502ReadResult
    ReadDl502File(const JqDomain::InputOutputPaths& paths) const = 0;
    /// Odd stations are the forward run, even ones the return run.
    virtual JqDomain::RoundTripBookResult
    WriteRoundTripBook(const JqDomain::InputOutputPaths& paths) const = 0;
    virtual JqDomain::ServiceRunResult
    WriteOneWayBook(const JqDomain::InputOutputPaths& paths) const = 0;

    /// Nothing for a file that can't be read. Appends to `logLines` what is odd in the file.
    virtual std::vector<JqDomain::TriangleHeightObservation>
    ReadGt3Observations(const std::string& path, std::vector<std::string>& logLines) const = 0;
    /// The result carries the log lines on.
    virtual JqDomain::TriangleHeightBookResult
    WriteTriangleHeightBook(const std::string& path, std::span<const JqDomain::StationBookRow> rows,
                            const std::vector<std::string>& logLines) const = 0;
    /// As `ReadGt3Observations`.
    virtual std::vector<JqDomain::TriangleHeightObservation>
    ReadHvsObservations(const std::string& path, std::vector<std::string>& logLines) const = 0;
};

/// Instrument files in UTF-8 or GBK, and the handbooks made from them. Saving creates the folder,
/// and leaves an older file whole when it fails. Failures are in the results; nothing is thrown.
/// Holds no state: any thread may use it.
class TriangleHeightFileRepository final : public ITriangleHeightFileRepository {
public:
    JqDomain::TextFileContent ReadTextFile(const std::string& path) const override;
    JqDomain::TextFileSaveResult
    SaveTextFile(const JqDomain::TextFileSaveRequest& request) const override;
    JqDomain::HvsConversionResult
    ConvertGt3ToHvs(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::ServiceRunResult
    WriteObservationBook(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::Dl502ReadResult ReadDl502File(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::RoundTripBookResult
    WriteRoundTripBook(const JqDomain::InputOutputPaths& paths) const override;
    JqDomain::ServiceRunResult
    WriteOneWayBook(const JqDomain::InputOutputPaths& paths) const override;
    std::vector<JqDomain::TriangleHeightObservation>
    ReadGt3Observations(const std::string& path, std::vector<std::string>& logLines) const override;
    JqDomain::TriangleHeightBookResult
    WriteTriangleHeightBook(const std::string& path, std::span<const JqDomain::StationBookRow> rows,
                            const std::vector<std::string>& logLines) const override;
    std::vector<JqDomain::TriangleHeightObservation>
    ReadHvsObservations(const std::string& path, std::vector<std::string>& logLines) const override;
};

} // namespace JqIO
