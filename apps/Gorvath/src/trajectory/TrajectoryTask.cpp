#include "trajectory/TrajectoryTask.h"

#include "ErrorText.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"
#include "gnss/document/ObservationFileJson.h"
#include "gnss/document/ObservationSelectionJson.h"
#include "gnss/document/ProcessingSettingsJson.h"

namespace Gorvath {

using namespace JqIO::Gnss;

TrajectoryTask::TrajectoryTask(const QJsonObject& json)
    : request(json), base(ObservationFileFromJson(json[u"base"].toObject())),
      rover(ObservationFileFromJson(json[u"rover"].toObject())),
      settings(ProcessingSettingsFromJson(json[u"settings"].toObject())),
      selections(ObservationSelectionsFromJson(json[u"observationSelections"].toArray()))
{
    RequireNoError(JqAlgorithm::Gnss::ValidateProcessingSettings(settings));
    Require(base.hasPosition, "缺少近似坐标，请导入与测站同名的控制点：" + base.name);
}

double TrajectoryTask::Option(const char* key) const
{
    return *JqAlgorithm::Gnss::OptionNumber(settings.options.at(key));
}

} // namespace Gorvath
