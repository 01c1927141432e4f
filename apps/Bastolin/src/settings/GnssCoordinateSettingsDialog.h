#pragma once

#include "gnss/Project.h"

#include <QDialog>

#include <memory>
#include <optional>

namespace DuVazuVa {

class GnssStateController;

/// Ellipsoids, projection, conversion parameters and common points, edited on a copy. "确定" hands
/// all of it to the project in one step, and closes only if that takes it; the caller then
/// refreshes. What the user leaves alone is handed back bit for bit.
class GnssCoordinateSettingsDialog : public QDialog {
    Q_OBJECT
public:
    GnssCoordinateSettingsDialog(GnssStateController& state, QWidget* parent);
    ~GnssCoordinateSettingsDialog() override;

    void accept() override;
    void reject() override;

private:
    using Project = JqDomain::Gnss::Project;

    void connectTabs();
    /// Makes the record the working copy. The common points stay as they are.
    void fill(Project project);
    /// The working copy with all tabs laid over it; nothing when the error line says why.
    std::optional<Project> read();
    /// True for an empty error text; any other goes into the error line.
    bool succeeded(const std::string& error);
    /// Asks before parameters are kept that were fitted before the projection was changed.
    bool acceptsFit(const JqDomain::GaussProjectionSettings& system);
    /// Asks before another height model, which has no coefficients yet, ends the conversion of
    /// heights.
    bool acceptsHeights(const JqDomain::GaussProjectionSettings& system);
    /// Asks about calculated parameters that wait to be applied, and about common points from which
    /// the present ones don't come. False when the user goes back to them.
    bool settlesFit();
    void restoreDefaults();
    void loadT47();
    void exportT47();
    void applyFit();

    struct Impl;
    GnssStateController& m_state;
    Project m_project;
    bool m_hasAppliedFit = false;
    std::unique_ptr<Impl> m;
};

} // namespace DuVazuVa
