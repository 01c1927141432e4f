#pragma once

// What happens to one file of an import, as the user reads it. Progress windows know a stage by
// its text.
namespace JqDomain::Gnss::ImportStages {

inline constexpr char CheckingSource[] = "正在核对源文件完整性";
inline constexpr char DecodingNavigation[] = "正在解码星历";
inline constexpr char DecodingObservations[] = "正在解码观测";
inline constexpr char CheckingCache[] = "正在校验已有缓存";

// When the project is saved.
inline constexpr char CheckingCacheToSave[] = "正在校验待保存缓存";
inline constexpr char SavingCache[] = "正在保存工程缓存";

inline constexpr char Ended[] = "结束";

} // namespace JqDomain::Gnss::ImportStages
