#include "layers/LayerState.h"

#include "FailWith.h"
#include "app/ProgramFolders.h"
#include "files/AtomicFile.h"
#include "imagery/ConfigFile.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>

#include <algorithm>

namespace Terrolan {

namespace {

QString KeyOfSourceNamed(const QString& name)
{
    const QList<ImagerySource> sources = ImagerySources().allSources();
    const auto named = std::ranges::find(sources, name, &ImagerySource::name);
    return named == sources.end() ? QString() : named->id;
}

void ApplySavedVisibility(const QList<LayerTreeEntry>& entries)
{
    auto& manager = ImagerySources();
    for (const ImagerySource& source : manager.allSources())
        manager.setSourceVisible(source.id, false);
    for (const LayerTreeEntry& entry : entries)
        manager.setSourceVisible(entry.id.source, entry.visible);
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
            entries.append({LayerId::fromText(text("source_id")), text("name"), text("type"),
                            layer["visible"].toBool(true), layer["order"].toInt(entries.size())});
    }
    return entries;
}

bool SaveLayerState(const QString& path, const QList<LayerTreeEntry>& entries, QString* error)
{
    QJsonArray layers;
    for (const LayerTreeEntry& entry : entries)
        layers.append(QJsonObject{{"source_id", entry.id.toText()},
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
    for (LayerTreeEntry& entry : LoadLayerState(statePath, &configuration.layerStateError)) {
        if (entry.id.isEmpty())
            entry.id = {.source = KeyOfSourceNamed(entry.name)};
        if (!entry.id.isEmpty() && entry.id.kind != LayerKind::Kml &&
            entry.id.kind != LayerKind::Line)
            configuration.entries << entry;
    }
    if (!configuration.entries.isEmpty())
        ApplySavedVisibility(configuration.entries);
    if (hasSources)
        configuration.sources = manager.allSources();
    return configuration;
}

} // namespace Terrolan
