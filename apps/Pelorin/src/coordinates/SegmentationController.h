#pragma once

#include "coordinates/CoordinatePage.h"
#include "coordinates/ProjectionDeformPage.h"

class QCheckBox;
class QComboBox;

namespace Pelorin {

/// Cuts the deformation page's route into segments with planes of their own, and joins these into
/// one system. What fails is logged and leaves the tables as they were.
class SegmentationController : public QObject {
public:
    /// Adds its controls to the deformation page.
    SegmentationController(RoVuzizUi::CoordinatePage& page, ProjectionDeformPage& deformation);

    /// Switches automatic segmentation on or off; while it is on but its segments are gone, runs
    /// it.
    void toggleAutoSegmentation();
    /// Puts the points of all segments, in the frame of the first, into the conversion table.
    void runMultiSegmentOnePointOneDirection();

private:
    void onAutoSegmentToggled(bool on);
    void runAutoSegmentation();
    void updateSegments();
    void showSegmentNumbers(const DeformationPoints& found, const std::vector<std::size_t>& owners);
    void showDerivedColumns(const DeformationPoints& found, const std::vector<std::size_t>& owners);
    void logTies(const std::vector<JqDomain::ChainedSegment>& chain) const;
    void showChain(const DeformationPoints& found,
                   const std::vector<JqDomain::SegmentRow>& segments,
                   const std::vector<JqDomain::ChainedSegment>& chain);
    void clearChainResults();

    RoVuzizUi::CoordinatePage& m_page;
    ProjectionDeformPage& m_deformation;
    RoVuzizUi::LogPane& m_log;
    QCheckBox* m_autoSegmentCheck;
    QComboBox* m_segmentCountCombo;
    QLineEdit* m_heightDiffEdit;
    QComboBox* m_consecutiveCountCombo;
};

} // namespace Pelorin
