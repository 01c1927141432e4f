#pragma once

#include "layers/LayerId.h"

#include <vector>

class QWidget;

namespace Terrolan {

class LayerRegistry;

/// The map views convert nothing: each layer is shown at its own coordinates. So the user is told
/// when a new layer lies on another plane than what he compares it with.
class PlaneComparison {
public:
    PlaneComparison(QWidget& window, const LayerRegistry& layers)
        : m_window(window), m_layers(layers)
    {
    }

    /// For a layer that the user has loaded. Says nothing unless another one in sight declares
    /// another plane, and of two planes only once.
    void compare(const LayerId& added);

private:
    bool isTold(const std::string& plane, const std::string& other) const;

    QWidget& m_window;
    const LayerRegistry& m_layers;
    std::vector<std::pair<std::string, std::string>> m_told; // that they differ, both ways
};

} // namespace Terrolan
