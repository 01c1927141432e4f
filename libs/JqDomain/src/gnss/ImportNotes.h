#pragma once

// Beginnings of `ObservationFile::importWarnings` about which the user can do nothing.
namespace JqDomain::Gnss {

inline constexpr char UnsupportedSignalsNote[] = "暂不支持的信号未导入：";
inline constexpr char PointDurationNote[] = "测点 ";

} // namespace JqDomain::Gnss
