#include "drone/SortiePhotos.h"

#include "files/FolderListing.h"

#include <QHash>

#include <algorithm>

namespace JqService {
namespace {

SortiePhotos PhotosOf(const Sortie& sortie)
{
    SortiePhotos photos{.paths = JqIO::FilterBySuffix(sortie.files, "JPG")};
    std::vector<JqAlgorithm::PhotoName> names;
    for (const QString& path : photos.paths) {
        const QFileInfo photo(path);
        names.push_back({photo.completeBaseName().toStdString(), photo.path().toStdString()});
    }
    photos.pairs = JqAlgorithm::PairPhotos(sortie.exposures, names,
                                           sortie.mrkFile.completeBaseName().toStdString());
    return photos;
}

template <class Use>
void ForEachTaken(const SortiePhotos& photos, const Use& use)
{
    if (photos.pairs)
        for (const auto& taken : photos.pairs->photos)
            for (const std::size_t photo : taken)
                use(photos.paths[photo]);
}

} // namespace

std::vector<SortiePhotos> FindSortiePhotos(const std::vector<Sortie>& sorties)
{
    struct Claims {
        int all = 0, byName = 0;
    };
    QHash<QString, Claims> claims;
    std::vector<SortiePhotos> found;
    for (const Sortie& sortie : sorties) {
        const SortiePhotos& photos = found.emplace_back(PhotosOf(sortie));
        ForEachTaken(photos, [&](const QString& path) {
            ++claims[path].all;
            claims[path].byName += photos.pairs->isFlightNamed;
        });
    }
    for (SortiePhotos& photos : found) {
        bool isShared = false;
        ForEachTaken(photos, [&](const QString& path) {
            const auto [all, byName] = claims[path];
            isShared |= (photos.pairs->isFlightNamed ? byName : all) > 1;
        });
        if (isShared)
            photos.pairs.reset();
    }
    return found;
}

} // namespace JqService
