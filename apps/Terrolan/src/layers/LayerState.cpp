#include "layers/LayerState.h"

#include "FailWith.h"
#include "app/ProgramFolders.h"
#include "files/AtomicFile.h"
#include "imagery/ConfigFile.h"
#include "layers/LayerIds.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>

#include <algorithm>

namespace Terrolan {

namespace {

void ApplySavedVisibility(const QList<LayerTreeEntry>& entries)
{
    auto& manager = ImagerySources();
    const QList<ImagerySource> sources = manager.allSources();
    for (const ImagerySource& source : sources)
        manager.setSourceVisible(source.id, false);
    for (const LayerTreeEntry& entry : entries) {
        const auto named = std::ranges::find(sources, entry.name, &ImagerySource::name);
        const bool byName = entry.sourceId.isEmpty() && named != sources.end();
        manager.setSourceVisible(byName ? named->id : entry.sourceId, entry.visible);
    }
}

} // namespace

QString ResolveConfigFilePath(const QString& name)
{
    for (const char* folder : {"/data/", "/config/"})
        if (const QFileInfo file(JqShared::ProgramDirectory() + folder + name); file.exists())
            return file.absoluteFilePath();
    return JqShared::SuiteRootFilePath("apps/Terrolan/config/" + name);
}

QList<LayerTreeEntry> LoadLayerState(const QString& path, QString* error)
{
    QList<LayerTreeEntry> entries;
    const auto state = ReadConfigObject(path, "图层状态解析失败：%1", error);
    if (!state)
        return entries;
    for (const QJsonValue layer : state->value("layers").toArray()) {
        const auto text = [&](const char* key) { return layer[key].toString().trimmed(); };
        if (!text("name").isEmpty())
            entries.append({text("source_id"), text("name"), text("type"),
                            layer["visible"].toBool(true), layer["order"].toInt(entries.size())});
    }
    return entries;
}

bool SaveLayerState(const QString& path, const QList<LayerTreeEntry>& entries, QString* error)
{
    QJsonArray layers;
    for (const LayerTreeEntry& entry : entries)
        if (!entry.sourceId.trimmed().isEmpty())
            layers.append(QJsonObject{{"source_id", entry.sourceId},
                                      {"name", entry.name},
                                      {"type", entry.category},
                                      {"visible", entry.visible},
                                      {"order", entry.order}});
    if (!JqIO::EnsureParentDirectory(path))
        return FailWith(error, QString("无法创建目录：%1").arg(QFileInfo(path).absolutePath()));
    const QJsonDocument state(QJsonObject{{"version", "1.0"}, {"layers", layers}});
    if (JqIO::SaveFile(path, state.toJson()) != JqIO::SaveOutcome::Saved)
        return FailWith(error, QString("无法写入文件：%1").arg(path));
    return true;
}

LayerConfiguration LoadLayerConfiguration(const QString& imageryPath, const QString& statePath)
{
    auto& manager = ImagerySources();
    LayerConfiguration configuration;
    const bool hasSources = manager.loadConfig(imageryPath, &configuration.imageryError);
    configuration.entries = LoadLayerState(statePath, &configuration.layerStateError);
    configuration.entries.removeIf([](const LayerTreeEntry& entry) {
        return IsKmlLayerId(entry.sourceId) || IsGlobeVectorLayerId(entry.sourceId);
    });
    if (!configuration.entries.isEmpty())
        ApplySavedVisibility(configuration.entries);
    if (hasSources)
        configuration.sources = manager.allSources();
    return configuration;
}

LayerRestorePlan BuildLayerRestorePlan(const QList<LayerTreeEntry>& entries)
{
    LayerRestorePlan plan;
    for (const LayerTreeEntry& entry : entries) {
        const QString id = entry.sourceId.trimmed();
        if (IsGlobeOsgbLayerId(id))
            plan.osgbModels.append({id, entry.name, GlobeOsgbPathFromLayerId(id), entry.visible});
        else if (IsLocalTerrainLayerId(id))
            plan.localTerrains.append({id, LocalTerrainPathFromLayerId(id), entry.visible});
        else if (const ImagerySource* source = ImagerySources().findSource(id))
            plan.onlineLayers.append(
                {id, source->name, entry.visible, IsTiandituTerrainLayerId(id)});
    }
    return plan;
}

} // namespace Terrolan
