#include "drone/PhotoNotes.h"

#include <QFileInfo>

#include <set>
#include <utility>

namespace JqService {
namespace {

QString NameOf(const FlightPhotos& flight, std::size_t photo)
{
    return QFileInfo(flight.paths[photo]).completeBaseName();
}

std::optional<int> NumberOf(const QString& name)
{
    const auto photo = JqAlgorithm::NumberedPhotoOf(JqAlgorithm::PhotoIndexKey(name.toStdString()));
    return photo ? std::optional(photo->number) : std::nullopt;
}

struct Gap {
    std::size_t begin = 0, count = 0;
};

/// Of exposures without a photo.
Gap LongestGap(const std::vector<std::vector<std::size_t>>& photos)
{
    Gap longest, gap;
    for (const auto& taken : photos) {
        gap = taken.empty() ? Gap{gap.begin, gap.count + 1} : Gap{gap.begin + gap.count + 1, 0};
        if (gap.count > longest.count)
            longest = gap;
    }
    return longest;
}

} // namespace

std::string NoteOnNumbers(const FlightPhotos& flight)
{
    constexpr int Enough = 5;
    QStringList shifts;
    std::set<int> there, missing;
    for (int lead = 0; const auto& exposure : flight.exposures) {
        const auto& taken = flight.pairs->photos[&exposure - flight.exposures.data()];
        const auto line = JqAlgorithm::NumberedPhotoOf(exposure.serial);
        const QString name = taken.empty() ? QString() : NameOf(flight, taken.front());
        const auto photo = NumberOf(name);
        if (line && taken.empty())
            missing.insert(line->number);
        if (!line || !photo)
            continue;
        there.insert(*photo);
        if (const int own = line->number - *photo; std::exchange(lead, own) != own)
            shifts << name + "→" + QString::number(line->number);
    }
    if (std::ranges::none_of(missing, [&](int number) { return there.contains(number); }))
        return {};
    const QString more = shifts.size() > Enough ? QString(" 等 %1 处").arg(shifts.size()) : "";
    return QString("照片编号与MRK序号不一致，已按位置、时间和顺序对应：%1%2")
        .arg(shifts.mid(0, Enough).join("，"), more)
        .toStdString();
}

std::string AdviceOnSecondFolder(const FlightPhotos& flight)
{
    constexpr int PhotosOfFolder = 999, Deleted = 20;
    const JqAlgorithm::PhotoPairs& pairs = *flight.pairs;
    const auto [begin, count] = LongestGap(pairs.photos);
    const bool isRest = begin + count == pairs.photos.size(),
               areThere = pairs.unclear.size() + pairs.withoutExposure.size() >= count;
    if (begin == 0 || areThere || (!isRest && count < PhotosOfFolder))
        return {};
    const auto number = NumberOf(NameOf(flight, pairs.photos[begin - 1].front()));
    const int left = number ? (PhotosOfFolder - *number % PhotosOfFolder) % PhotosOfFolder
                            : PhotosOfFolder; // for which there was room in its folder
    if (left > Deleted || left >= int(count))
        return {};
    return QString("从第 %1 次起，有 %2 次曝光没有照片：相机在一个文件夹里只存 %3 张，"
                   "后面的在存储卡的下一个文件夹里。请把它们也复制到该架次的照片文件夹，"
                   "遇到同名的文件时两个都保留，不要替换，再计算一次")
        .arg(begin + 1)
        .arg(count)
        .arg(PhotosOfFolder)
        .toStdString();
}

} // namespace JqService
