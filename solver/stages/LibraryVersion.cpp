#include "StaticAPI.h"

#include <cstring>

namespace {

constexpr char VersionLine[] = MOSTRANE_VERSION " " MOSTRANE_BUILT;
static_assert(sizeof VersionLine <= 31);

constexpr char VersionBlock[] = "library    name: Mostrane\n"
                                "library version: " MOSTRANE_VERSION "\n"
                                "build      date: " MOSTRANE_BUILT "\n"
                                "SVN     version: " MOSTRANE_REVISION "\n"
                                "SVN        date: " MOSTRANE_REVISED "\n";
static_assert(sizeof VersionBlock <= 256);

} // namespace

char* GetStaticSolveLibVersion(char* text)
{
    return text ? std::strcpy(text, VersionLine) : text;
}

char* StaticAPI::GetStaticLibVersion(char* text)
{
    return text ? std::strcpy(text, VersionBlock) : text;
}
