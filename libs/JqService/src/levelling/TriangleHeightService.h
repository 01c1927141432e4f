#pragma once

#include "InputOutputPaths.h"
#include "levelling/Dl502Records.h"
#include "levelling/TriangleHeightRecords.h"

namespace JqService {

/// From instrument files to heights and handbooks. Failures are in the results; nothing is thrown.
/// `success` means that every file is on the disk. No window reaches the four operations from
/// ConvertHvsToCalculationData to ReadDl502File.
class TriangleHeightService {
public:
    static JqDomain::TriangleHeightSingleResult
    ComputeSingle(const JqDomain::TriangleHeightSingleRequest& request);
    static JqDomain::HvsConversionResult ConvertGt3ToHvs(const JqDomain::InputOutputPaths& paths);

    /// Saves the calculation data, then its handbook table.
    static JqDomain::CalculationDataResult
    ConvertHvsToCalculationData(const JqDomain::TriangleHeightFileRequest& request);

    /// Saves the detail and the summary table, also when a limit is broken.
    static JqDomain::SegmentCalculationResult
    CalculateTriangleHeights(const JqDomain::TriangleHeightFileRequest& request);

    /// The handbook table as a workbook.
    static JqDomain::ServiceRunResult WriteObservationBook(const JqDomain::InputOutputPaths& paths);

    /// A DL502 file, and the two levelling books made from one. In a round trip, odd stations are
    /// the forward run and even ones the return run.
    static JqDomain::Dl502ReadResult ReadDl502File(const JqDomain::InputOutputPaths& paths);
    static JqDomain::RoundTripBookResult
    CreateRoundTripBook(const JqDomain::InputOutputPaths& paths);
    static JqDomain::ServiceRunResult CreateOneWayBook(const JqDomain::InputOutputPaths& paths);

    /// The triangle-height book. A GT3 file and the HVS file made from it give the same one.
    static JqDomain::TriangleHeightBookResult
    CreateBookFromGt3(const JqDomain::TriangleHeightBookRequest& request);
    static JqDomain::TriangleHeightBookResult
    CreateBookFromHvs(const JqDomain::TriangleHeightBookRequest& request);
};

} // namespace JqService
