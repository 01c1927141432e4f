#pragma once

// What happens to one file of an import, as the worker program reports it and the user reads it.
namespace JqDomain::Gnss::ImportStages {

inline constexpr char CheckingSource[] = "正在核对源文件完整性";
inline constexpr char DecodingNavigation[] = "正在解码星历";
inline constexpr char DecodingObservations[] = "正在解码观测";
inline constexpr char CheckingCache[] = "正在校验已有缓存";

} // namespace JqDomain::Gnss::ImportStages
