#include "gnss/import/ProcessingAttachments.h"

#include "ErrorText.h"
#include "gnss/store/ProjectCaches.h"

namespace JqService::Gnss {

std::string CacheProcessingAttachments(JqDomain::Gnss::Project& project,
                                       const JqDomain::Gnss::ProcessingSettings& settings)
{
    return JqShared::ErrorTextOf([&] {
        for (const std::string& path :
             {settings.receiverAntennaFile, settings.satelliteAntennaFile})
            if (!path.empty())
                JqIO::Gnss::ImportProjectAttachment(project, path);
        for (const std::string& path : settings.preciseFiles)
            JqIO::Gnss::ImportProjectAttachment(project, path);
    });
}

} // namespace JqService::Gnss
