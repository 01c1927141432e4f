#include "gnss/imports/NetworkImport.h"

#include "gnss/imports/CosaGpsImport.h"
#include "gnss/imports/CsvNetworkImport.h"
#include "gnss/imports/TgoTextImport.h"

namespace JqIO::Gnss {

using JqDomain::Gnss::ProjectReadResult;

ProjectReadResult ImportNetworkData(const std::string& path)
{
    return Guarded<ProjectReadResult>([&]() -> ProjectReadResult {
        const BaselineText file(path);
        if (IsCosaGpsFile(file))
            return {.success = true, .project = ImportCosaGpsBaselines(file)};
        if (IsTgoFile(file))
            return {.success = true, .project = ImportTgoText(file)};
        return {.success = true, .project = ImportCsvNetwork(file, NetworkFileKind::Baselines)};
    });
}

} // namespace JqIO::Gnss
