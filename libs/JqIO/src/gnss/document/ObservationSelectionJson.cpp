#include "gnss/document/ObservationSelectionJson.h"

#include "ErrorText.h"
#include "Errors.h"
#include "gnss/ObservationSelectionCheck.h"
#include "gnss/document/LenientJson.h"

namespace JqIO::Gnss {
namespace {

using JqDomain::Gnss::ObservationSelection;

void WriteSelection(const auto& member, const ObservationSelection& selection)
{
    std::vector<std::array<double, 2>> periods;
    for (const auto& [start, end] : selection.excluded)
        periods.push_back({start, end});
    member("satellite", selection.satellite);
    member("enabled", selection.enabled);
    member.Rows("excluded", periods);
}

ObservationSelection SelectionFromJson(const QJsonObject& object)
{
    const QJsonValue satellite = object[u"satellite"];
    const QJsonValue enabled = object[u"enabled"];
    const QJsonValue excluded = object[u"excluded"];
    Require(satellite.isString() && enabled.isBool() && excluded.isArray(), "人工观测选择格式无效");
    ObservationSelection selection{satellite.toString().toStdString(), enabled.toBool(), {}};
    for (const auto& element : excluded.toArray()) {
        const QJsonArray period = element.toArray();
        Require(period.size() == 2 && period[0].isDouble() && period[1].isDouble(),
                "人工观测时段格式无效");
        selection.excluded.emplace_back(period[0].toDouble(), period[1].toDouble());
    }
    return selection;
}

} // namespace

QJsonArray ObservationSelectionsToJson(const std::vector<ObservationSelection>& selections)
{
    return RecordsToJson(selections, [](const ObservationSelection& selection) {
        return MemberWriter::Written(
            [&](const MemberWriter& member) { WriteSelection(member, selection); });
    });
}

void WriteObservationSelections(const JsonTextWriter& member,
                                const std::vector<ObservationSelection>& selections)
{
    member.Records("observationSelections", selections,
                   [](const JsonTextWriter& selected, const ObservationSelection& selection) {
                       WriteSelection(selected, selection);
                   });
}

std::vector<ObservationSelection> ObservationSelectionsFromJson(const QJsonArray& array)
{
    std::vector<ObservationSelection> selections;
    for (const auto& element : array)
        selections.push_back(SelectionFromJson(element.toObject()));
    RequireNoError(JqAlgorithm::Gnss::ValidateObservationSelections(selections));
    return selections;
}

} // namespace JqIO::Gnss
