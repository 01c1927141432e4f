#pragma once

#include "terrain/TerrainConversionRecords.h"

// The text file that a terrain conversion leaves beside its result.
namespace DeVozIO {

/// West, south, east and north, with six digits.
std::string ExtentText(const JqDomain::GeoBounds& extent);
const char* DataTypeName(JqDomain::TerrainDataType dataType);
const char* CompressionName(JqDomain::TerrainCompression compression);
const char* ProjectionTransformModeName(JqDomain::ProjectionTransformMode mode);

/// Creates the workspace, by default the target's folder, and fills in the result's five paths.
/// On failure only `error` changes.
[[nodiscard]] bool PrepareConversionWorkspace(const std::string& workspaceDirectory,
                                              const std::string& targetPath,
                                              JqDomain::TifToJqtConversionResult& result,
                                              std::string& error);

std::string BuildConversionReportText(const JqDomain::TifToJqtConversionRequest& request,
                                      const JqDomain::TifToJqtConversionResult& result);

/// Saves the text at the result's `reportPath` and then sets `reportWritten`.
[[nodiscard]] bool WriteConversionReport(const JqDomain::TifToJqtConversionRequest& request,
                                         JqDomain::TifToJqtConversionResult& result);

} // namespace DeVozIO
