#pragma once

#include "coordinates/T47ParameterService.h"
#include "drone/FlightPhotos.h"
#include "drone/SortieLoading.h"
#include "gnss/flights/CameraTrajectory.h"
#include "jobs/Progress.h"

namespace JqService {

/// Takes the photos of loaded sorties, one after the other, to their result rows. Made for one
/// run; all that it is given must outlive it.
class PhotoPositionRun {
public:
    /// Loads the request's T47 file, if any, and throws the final status when that fails.
    PhotoPositionRun(const JqDomain::DjiPhotoCoordinateRequest& request,
                     const PhotoRunReport& report, const JqShared::CancelCallback& canceled);

    /// Whether the rows get ellipsoidal heights, as the trajectories have them.
    bool KeepsHeights() const;

    /// Throws the final status after a cancel or a failed transform.
    JqDomain::DjiPhotoCoordinateResult Compute(const std::vector<Sortie>& sorties);

private:
    void ComputeSortie(const Sortie& sortie, const FlightPhotos& photos);
    bool CheckPhotos(const Sortie& sortie, const FlightPhotos& photos) const;
    std::optional<JqDomain::DjiPhotoResultRow>
    ComputeRow(const Sortie& sortie, const QString& photo, const JqDomain::DjiGimbalAngles& record,
               const JqAlgorithm::Gnss::CameraFix& camera);
    JqDomain::UCoordinatePoint transformExposurePoint(const JqDomain::UCoordinatePoint& geodetic,
                                                      const Sortie& sortie,
                                                      const QString& photo) const;
    void ReportMisplaced(const QString& mrkName);
    void CheckHeights(std::vector<double> rises, const QString& mrkName);
    void AddRow(JqDomain::DjiPhotoResultRow row);
    void ReportProgress() const;
    JqDomain::DjiPhotoCoordinateResult Finish();

    const JqDomain::DjiPhotoCoordinateRequest& m_request;
    const PhotoRunReport& m_report;
    const JqShared::CancelCallback& m_canceled;
    std::optional<JqDomain::T47ParameterSet> m_parameters;

    std::size_t m_sortieCount = 0;
    std::size_t m_sortieNumber = 0; // of the current one, from 1
    int m_skippedSorties = 0;
    int m_incompleteSorties = 0;
    int m_photosWithoutExposure = 0;
    int m_unclearPhotos = 0;
    int m_misplaced = 0; // in the current sortie
    double m_farthest = 0;
    int m_allMisplaced = 0;
    int m_sortiesAtOtherHeight = 0;
    int m_totalPhotos = 0;
    int m_positioned = 0;
    int m_photosWithoutAngles = 0;
    JqDomain::DjiPhotoCounts m_counts;
    std::vector<std::string> m_singlePointPhotos;
    std::vector<JqDomain::DjiPhotoResultRow> m_batch;
};

} // namespace JqService
