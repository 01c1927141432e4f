#pragma once

#include "forms/KeptValues.h"
#include "vector/KmlCrsRecommendation.h"

#include <QDialog>

#include <optional>

class QComboBox;
class QLabel;
class QLineEdit;

namespace RoVuzizUi {
class PathField;
}

namespace Terrolan {

/// Asks how a KML file's longitudes and latitudes become a map view's coordinates.
class KmlTargetDialog : public QDialog {
    Q_OBJECT

public:
    KmlTargetDialog(QWidget* parent, const QString& defaultT47Path,
                    const std::optional<DeVozService::KmlCrsRecommendation>& recommendation);

    /// For a map in a local frame, onto which only its T47 file leads.
    void preferT47();
    /// Says whose the proposed T47 file is, beside this file.
    void noteT47Job(const RoVuzizUi::JobData& job, const RoVuzizUi::JobData& kml);

    /// Once the dialog has been accepted.
    JqDomain::KmlImportRequest request(const std::string& kmlPath) const;

    /// Stays open, with a warning, while the chosen way lacks its system or file.
    void accept() override;

signals:
    /// The file is converted by another job's set; a sentence for the log.
    void takenOver(const QString& sentence);

private:
    QLayout* offer(const DeVozService::KmlCrsRecommendation& recommendation);
    bool usesT47() const;
    void chooseSystem();
    void setSystem(const QString& name, const QString& code);

    QLabel* m_introduction;
    QComboBox* m_kind;
    QLineEdit* m_system;
    RoVuzizUi::PathField* m_t47;
    RoVuzizUi::KeptValues m_kept;
    RoVuzizUi::KeptValue* m_keptT47;
    QString m_code;
};

} // namespace Terrolan
