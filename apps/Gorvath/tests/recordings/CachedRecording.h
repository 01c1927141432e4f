#pragma once

#include "TestFiles.h"
#include "cache/CacheAsset.h"
#include "cache/CacheConversion.h"

#include <QJsonArray>
#include <gmock/gmock.h>

/// What an import keeps of a recording.
class CachedRecording : public testing::Test {
protected:
    /// The suffix of the asset's id says how to decode the content.
    void import(const QString& idSuffix, const QByteArray& content,
                const QJsonObject& metadata = {})
    {
        const QString id = "x" + idSuffix;
        const QJsonObject job{{"id", id},
                              {"path", folder.write("recording", content)},
                              {"requiredKind", "observations"},
                              {"metadata", metadata}};
        const QJsonObject answer = Gorvath::ConvertToCaches({{"files", QJsonArray{job}}}, exchange);
        assetFiles = answer["assetFiles"].toObject();
        failure = answer["failures"][0]["message"].toString();
        epochs.clear();
        orbits.clear();
        if (!failure.isEmpty())
            return;
        const Gorvath::AssetReader asset({{"pendingAssets", assetFiles}}, id, [] {});
        constexpr double Ever = JqIO::Gnss::WholeSpan;
        asset.ReadEpochs(-Ever, Ever, [&](const auto& epoch) { epochs.push_back(epoch); });
        orbits = asset.ReadNavigation(-Ever, Ever).records;
    }

    /// "600 G05 1C" for each measurement, in seconds from `start`.
    QStringList signalNames(double start) const
    {
        QStringList lines;
        for (const Gorvath::ObservationEpoch& epoch : epochs)
            for (const Gorvath::Measurement& m : epoch.measurements)
                lines << QString("%1 %2 %3")
                             .arg(Gorvath::SecondsOf(epoch.time) - start)
                             .arg(m.satellite.Name(),
                                  QLatin1String(Gorvath::SignalOf(m.code).name));
        return lines;
    }

    JqTest::TempFolder folder;
    Gorvath::Exchange exchange{folder.path("")};
    QJsonObject assetFiles;
    QString failure;
    std::vector<Gorvath::ObservationEpoch> epochs;
    std::vector<Gorvath::NavigationRecord> orbits;
};
