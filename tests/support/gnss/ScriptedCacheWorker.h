#pragma once

#include "gnss/ScriptedWorker.h"
#include "gnss/observations/ObservationFileReader.h"
#include "gnss/store/GnssCacheIO.h"

#include <QJsonArray>

namespace JqTest {

/// A scripted worker that answers a cache import with made-up caches for the offered files.
class ScriptedCacheWorker : public ScriptedWorker {
public:
    /// The commands that it starts with. They name the caches relative to the project's folder.
    static constexpr char Answer[] = R"(sed "s|@|$here|" "$here/answer" > "$here/result.json")";

    ScriptedCacheWorker() { thenRun(Answer); }

    /// For the content that the file has now. Returns the asset id.
    std::string offer(const std::string& source, const std::string& idSuffix = "-rinex1",
                      QJsonObject metadata = {})
    {
        const std::string id = JqIO::Gnss::ComputeFileFingerprint(source) + idSuffix;
        const QString name = QString::fromStdString("assets/" + id + ".jqcache");
        if (!metadata.contains("codec"))
            metadata["codec"] = "demo5-b34L-fields-v1-nf4-ex3";
        prepareBytes(name, {});
        JqIO::Gnss::CacheDatabase cache(path("prepared/" + name).toStdString(),
                                        JqIO::Gnss::CacheDatabase::Scratch());
        for (const char* kind : {"observations", "navigation"})
            cache.WriteBlock(id, kind, {.data = "made up"});
        cache.WriteAssetMetadata(id, metadata);

        m_assetFiles[QString::fromStdString(id)] = "@/" + name;
        prepareAnswer();
        return id;
    }

    /// Takes back the offer for a file's present content.
    void refuse(const std::string& source, const QString& reason)
    {
        const QString id =
            QString::fromStdString(JqIO::Gnss::ComputeFileFingerprint(source) + "-rinex1");
        m_assetFiles.remove(id);
        m_failures.append(
            QJsonObject{{"id", id}, {"path", QString::fromStdString(source)}, {"message", reason}});
        prepareAnswer();
    }

private:
    void prepareAnswer()
    {
        prepare("answer",
                {{"success", true}, {"assetFiles", m_assetFiles}, {"failures", m_failures}});
    }

    QJsonObject m_assetFiles;
    QJsonArray m_failures;
};

} // namespace JqTest
