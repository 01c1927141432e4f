#include "map/Map.h"

#include <QFile>
#include <QXmlStreamReader>

namespace Globe {

std::shared_ptr<Map> Map::read(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return nullptr;
    QXmlStreamReader xml(&file);
    if (!xml.readNextStartElement() || xml.name() != u"map" ||
        !xml.readElementText().trimmed().isEmpty())
        return nullptr;
    while (!xml.atEnd())
        xml.readNext();
    return xml.hasError() ? nullptr : std::make_shared<Map>();
}

void Map::addLayer(std::shared_ptr<Layer> layer)
{
    layer->open();
    m_layers.push_back(std::move(layer));
}

void Map::removeLayer(const Layer* layer)
{
    std::erase_if(m_layers, [layer](const auto& listed) { return listed.get() == layer; });
}

void Map::moveLayer(const Layer* layer, std::size_t index)
{
    const auto found = std::ranges::find(m_layers, layer, &std::shared_ptr<Layer>::get);
    if (found == m_layers.end())
        return;
    std::shared_ptr<Layer> moved = std::move(*found);
    m_layers.erase(found);
    m_layers.insert(m_layers.begin() + std::min(index, m_layers.size()), std::move(moved));
}

} // namespace Globe
