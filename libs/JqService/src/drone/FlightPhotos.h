#pragma once

#include "drone/PhotoPairing.h"
#include "jobs/Progress.h"

#include <QStringList>

namespace JqService {

struct FlightPhotos {
    QString mrkPath;
    std::span<const JqDomain::DjiMrkExposure> exposures;
    QStringList paths;                                ///< of all photos that may be the flight's
    std::vector<JqDomain::DjiGimbalAngles> records{}; ///< what each photo says itself
    std::optional<JqAlgorithm::PhotoPairs> pairs{};   ///< nothing when they can't be told apart
};

inline constexpr char UnpairedPhotosText[] =
    "照片的位置、拍摄时间和序号都不能确定照片属于哪次曝光（例如缺了几张照片，却看不出缺的是哪几张），"
    "已跳过该架次。"
    "请从存储卡重新复制该架次的全部照片和MRK文件，单独放在一个文件夹里，不要改名，再计算一次";

/// Reads the photos' heads and finds each flight's own. One that two flights would take goes to the
/// one that its name belongs to, or to none. Canceled, it ends at once, and its pairs are worth
/// nothing.
void PairPhotosOfFlights(std::vector<FlightPhotos>& flights,
                         const JqShared::CancelCallback& canceled);

} // namespace JqService
