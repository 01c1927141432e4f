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
    bool isOfJob(const JobData& job) const;
    void add(const JobData& other);

    /// For the settings.
    QVariant stored() const;
    static JobData Restored(const QVariant& stored);
};

} // namespace RoVuzizUi
