#pragma once

#include "window/GnssContext.h"

namespace DuVazuVa {

/// Starts the adjustments and what is computed from them as the main job, and takes their results
/// over. One that was cancelled, has failed or is out of date leaves every result as it was. While
/// a job runs, a further start does nothing.
class GnssCalculationController : public QObject {
public:
    explicit GnssCalculationController(GnssContext& context);

    /// Computes what the chosen comparison lacks, one job after the other, until one fails.
    void calculateComparisonInputs();

private:
    using AdjustmentMode = JqDomain::Gnss::AdjustmentMode;
    /// Whether the job is one of those of `calculateComparisonInputs`.
    enum class Chain { No, Yes };

    /// Calls `adjust` once the user has decided about typed values, and about baselines that would
    /// be left out: he can have them solved first.
    void withAllBaselines(const std::function<void()>& adjust);

    void calculate(AdjustmentMode mode, Chain chain);
    void showWarnings(const JqDomain::Gnss::AdjustmentResult& result);
    void calculateSeven(Chain chain);
    void continueComparison();
    void compareSevenParameters();
    void calculateParameterConversion();
    void convertParameters();
    void calculatePlanes(bool segment, bool onePointOneDirection);

    /// Logs the end of an adjustment, and turns the views to its result.
    void announce(AdjustmentMode mode);
    /// Calls `accept` for a valid result that nobody has cancelled. Unless that takes it over,
    /// tells the user why not and is false.
    bool takeOver(const auto& result, const QString& canceledLine, const QString& staleLine,
                  const std::function<bool()>& accept);

    GnssContext& m_context;
    GnssStateController& m_state;
    JqWorkflow::GnssProjectController& m_controller;
};

} // namespace DuVazuVa
