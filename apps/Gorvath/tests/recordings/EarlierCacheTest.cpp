#include "CachedRecording.h"
#include "gnss/RawFileMaker.h"

namespace {

using namespace testing;
using RawFileMaker::With;

/// Its measurements had no byte for cycle slips.
TEST(EarlierCache, StillOpens)
{
    const JqTest::TempFolder folder;
    QByteArray block = With(With(QByteArray(20, 0), 0, std::int64_t(1000)), 16, std::uint32_t(2));
    for (const char prn : {5, 6}) {
        const QByteArray satellite = QByteArray(1, 0) + prn + char(1) + QByteArray(16, 0);
        block += With(With(satellite, 3, 2e7 + prn), 11, 1e8);
    }
    const std::string path = folder.utf8Path("old.jqcache");
    {
        JqIO::Gnss::CacheDatabase cache(path, true);
        cache.WriteBlock("old", "observations", {.start = 1000, .end = 1000, .data = block});
        cache.WriteAssetMetadata("old", {{"payload", "gorvath-1"}});
    }
    const QJsonObject request{{"projectCache", QString::fromStdString(path)}};
    std::vector<double> ranges;
    Gorvath::AssetReader(request, "old", [] {}).ReadEpochs(0, 2000, [&](const auto& epoch) {
        for (const Gorvath::Measurement& m : epoch.measurements) {
            ranges.push_back(+m.range); // "+": packed members take no reference
            EXPECT_FALSE(m.mayHaveSlipped);
        }
    });
    EXPECT_THAT(ranges, ElementsAre(2e7 + 5, 2e7 + 6));
}

} // namespace
