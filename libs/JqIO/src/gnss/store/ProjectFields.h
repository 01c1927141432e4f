#pragma once

#include "coordinates/CoordinateRecords.h"
#include "gnss/Project.h"

#include <QJsonArray>
#include <QJsonObject>

#include <span>
#include <string>

// The strictly read members of the project document. A value that is missing or of the wrong
// type is thrown as a message that ends with `name`.
namespace JqIO::Gnss {

double ReadFiniteNumber(const QJsonValue& value, const char* name);
double ReadNumberField(const QJsonObject& object, const char* name);
bool ReadBoolField(const QJsonObject& object, const char* name);
std::string ReadStringField(const QJsonObject& object, const char* name);
QJsonObject RequireObject(const QJsonValue& value);

inline constexpr int AnyLength = -1;
QJsonArray ReadArray(const QJsonValue& value, int length, const char* name);

bool IsWholeNumberWithin(double number, double minimum, double maximum);

/// The most planes, and the most of anything else that their settings count.
inline constexpr int SegmentCountLimit = 10000;
int ReadSegmentInteger(const QJsonValue& value, int minimum);

JqDomain::Gnss::Triple TripleFromJson(const QJsonValue& value);
JqDomain::EllipsoidParameters EllipsoidFromJson(const QJsonValue& value);
JqDomain::PlaneFitParameters FourParameterBlockFromJson(const QJsonValue& value);
JqDomain::T47SevenParameters SevenParameterBlockFromJson(const QJsonValue& value);

// What holds for a document's numbers and for a record's alike. Each throws the user's message.
bool IsZoneWidth(double width);
void CheckGeneralMembers(const JqDomain::Gnss::Project& project);
void CheckProjection(const JqDomain::GaussProjectionSettings& settings);
void CheckSegments(double fixedCount, double maximumDifference);
void CheckBaseline(const JqDomain::Gnss::Baseline& baseline);
/// Of an imported row. Its last column, H, may be unknown.
void CheckOriginalFields(std::span<const std::string> fields);

/// Marks documents that tell computed targets from known ones, and hold the chosen height model.
inline constexpr char ChoicesMember[] = "holdsChoices";

/// "weighted", "fixed", "check" or "excluded", in project files and control-point tables alike.
const char* ControlPointUseCode(JqDomain::Gnss::ControlPointUse use);
JqDomain::Gnss::ControlPointUse ParseControlPointUse(const QString& code);

} // namespace JqIO::Gnss
