#pragma once

#include <string>
#include <string_view>

// Angles as UTF-8 texts, in C-locale notation. Every function may be used from any thread.
// Readers trim their text, refuse values that are not finite and leave the output unchanged
// when they fail. "Separators" are ° º ′ ' ″ " and both colons.
namespace JqShared {

/// The entries of the format boxes, by index.
namespace AngleFormat {
inline constexpr int Decimal = 0; ///< 39.504166666666670
inline constexpr int Colons = 1;  ///< 039:30:15.00000N
inline constexpr int Packed = 2;  ///< 39.301500000000000
inline constexpr int Symbols = 3; ///< 039°30′15.00000″
} // namespace AngleFormat

std::string AngleFormatName(int format);

/// Empty for an unknown format or a value that is not finite. Only `Colons` writes the letter,
/// and none for '\0'.
std::string FormatAngle(double degrees, int format, char hemisphere);

/// `FormatAngle` with colons.
std::string FormatDmsAngle(double degrees, char hemisphere);

/// The symbol form with the degrees padded to a width; "—" when the value is not finite.
std::string FormatDms(double degrees, int degreeWidth);

/// A packed d.mmss value as 91°05′12.30″.
std::string FormatPackedDmsText(double packed);

/// 39.3015 to 39°30′15″. The digits are taken after rounding to 1e-7″, so 39.30 is 39.5°.
double PackedDmsToDegrees(double packed);

/// The reverse, rounded to `secondDecimals`; seconds that round to 60 carry.
double DegreesToPackedDms(double degrees, int secondDecimals = 7);

/// Decimal degrees, or one to three fields between separators. S and W negate, N and E are dropped,
/// and no range is checked.
bool ParseAngleText(std::string_view text, double& degrees);

/// Reads one `AngleFormat`, with letters as `ParseAngleText`.
bool ParseAngle(std::string_view text, int format, double& degrees);

/// One to three fields with minutes and seconds below 60; a last letter S or W negates.
bool ParseDmsAngle(std::string_view text, double& degrees);

/// Like `ParseDmsAngle`, but blanks separate too, and letter and range must fit the axis.
bool ParseLatLonText(std::string_view text, bool isLatitude, double& degrees);

/// Whether the text is a complete eastern meridian such as "117:00:00.00000E", other than zero.
bool IsValidCentralMeridianText(std::string_view text);

/// Reads the meridian of a T47 set in any form that `ParseDmsAngle` or `ParseAngleText` takes.
bool ReadCentralMeridian(std::string_view text, double& degrees);

/// Whether two meridians are too far apart to count as one.
bool CentralMeridiansDiffer(double first, double second);

/// Replaces each of ° º ′ ' ’ ″ " and : by one blank.
std::string ReplaceAngleSeparators(std::string_view text);

/// Without blanks, tabs and line breaks at both ends.
std::string TrimAsciiWhitespace(std::string_view text);

/// A finite decimal number that uses the whole text; blanks may lead but not follow.
bool TryParseWholeNumber(std::string_view text, double& value);

} // namespace JqShared
