#include "gnss/ProcessingSettings.h"

namespace JqDomain::Gnss {

std::map<std::string, std::string> DefaultProcessingOptions()
{
    static const std::map<std::string, std::string> options = {
        {"pos1-frequency", "2"},    {"pos1-soltype", "2"},     {"pos1-elmask", "15"},
        {"pos1-navsys", "45"},      {"pos1-ionoopt", "1"},     {"pos1-tropopt", "1"},
        {"pos1-sateph", "0"},       {"pos2-armode", "1"},      {"pos2-gloarmode", "1"},
        {"pos2-bdsarmode", "1"},    {"pos2-arthres", "2"},     {"pos2-arthresmin", "2"},
        {"pos2-arthresmax", "2"},   {"pos2-arlockcnt", "0"},   {"pos2-arminfix", "30"},
        {"pos2-slipthres", "0.25"}, {"stats-eratio1", "1000"}, {"stats-eratio2", "1000"},
        {"stats-errphase", "0.01"}, {"stats-errphaseel", "0"},
    };
    return options;
}

} // namespace JqDomain::Gnss
