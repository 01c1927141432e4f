#pragma once

#include "drone/PhotoPairing.h"
#include "drone/SortieLoading.h"

#include <QStringList>

namespace JqService {

struct SortiePhotos {
    QStringList paths;
    std::optional<JqAlgorithm::PhotoPairs> pairs; ///< nothing when they can't be told apart
};

/// For each sortie its own photos. One that two sorties would take goes to the one that its name
/// belongs to, or to none.
std::vector<SortiePhotos> FindSortiePhotos(const std::vector<Sortie>& sorties);

} // namespace JqService
