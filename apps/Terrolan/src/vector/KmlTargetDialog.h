#pragma once

#include "vector/KmlRecords.h"

#include <QDialog>

#include <optional>

class QComboBox;
class QLineEdit;

namespace RoVuzizUi {
class PathField;
}

namespace Terrolan {

struct KmlCrsRecommendation {
    QString code; // "EPSG:4548"
    QString name;
    QString note;
};

/// The CGCS2000 3° zone of the middle of these geographic features. Nothing outside China.
std::optional<KmlCrsRecommendation>
RecommendKmlTargetCrs(const JqDomain::KmlImportResult& geographic);

/// Asks how a KML file's longitudes and latitudes become a map view's coordinates.
class KmlTargetDialog : public QDialog {
    Q_OBJECT

public:
    KmlTargetDialog(QWidget* parent, const QString& defaultT47Path,
                    const std::optional<KmlCrsRecommendation>& recommendation);

    /// Once the dialog has been accepted.
    JqDomain::KmlImportRequest request(const std::string& kmlPath) const;

    /// Stays open, with a warning, while the chosen way lacks its system or file.
    void accept() override;

private:
    QLayout* offer(const KmlCrsRecommendation& recommendation);
    bool usesT47() const;
    void chooseSystem();
    void setSystem(const QString& name, const QString& code);

    QComboBox* m_kind;
    QLineEdit* m_system;
    RoVuzizUi::PathField* m_t47;
    QString m_code;
};

} // namespace Terrolan
