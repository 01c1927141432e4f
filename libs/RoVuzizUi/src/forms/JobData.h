#pragma once

#include "coordinates/DataPlace.h"

#include <QVariant>

namespace RoVuzizUi {

/// Data that a window works on, as far as they tell their job from others: by where they lie.
struct JobData {
    QString name{}; ///< for the user
    std::vector<JqAlgorithm::DataPlace> places{};

    static JobData OfFile(const QString& path, const JqAlgorithm::DataPlace& place);

    bool isKnown() const { return !places.empty(); }
    /// Than the job's, as far as the ground tells.
    bool isElsewhere(const JobData& job) const { return LieElsewhere(places, job.places); }
    void add(const JobData& other);

    /// For the settings.
    QVariant stored() const;
    static JobData Restored(const QVariant& stored);
};

} // namespace RoVuzizUi
