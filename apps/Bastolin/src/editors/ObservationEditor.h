#pragma once

#include "editors/AntennaLibraryCache.h"
#include "editors/PropertyEditor.h"
#include "tables/MeasurementMethod.h"

class QComboBox;

namespace DuVazuVa {

/// One observation file: name, mode, antenna and height, with the resulting antenna height shown
/// while the user types. The heights are converted anew only when one of their fields has changed.
class ObservationEditor : public PropertyEditor {
public:
    ObservationEditor(GnssContext& context, PropertyTree& tree,
                      const JqDomain::Gnss::ObservationFile& file, SharedAntennaLibrary library);

    QString store() override;

private:
    using ObservationFile = JqDomain::Gnss::ObservationFile;

    void matchAntenna();
    void addAntennaRows(Row* group);
    void addHeightRows(Row* group);
    void addFileGroups();
    void fillAntennaNames();

    /// In the library; -1: none.
    int chosenAntennaIndex() const;
    const JqDomain::Gnss::AntennaModel* chosenAntenna() const;
    bool isHeightModified() const;
    /// These two throw the user's message.
    JqService::Gnss::AntennaHeightMethod chosenMethod() const;
    ObservationFile editedFile() const;
    void preview();

    ObservationFile m_stored;
    std::uint64_t m_revision;
    SharedAntennaLibrary m_library;
    MeasuredToSummary m_storedMethod;
    std::optional<JqDomain::Gnss::AntennaModel> m_storedAntenna; // its numbers as they were used
    int m_matchedIndex = -1;
    QString m_note;
    QString m_shownHeight;

    QLineEdit* m_station = nullptr;
    QComboBox* m_mode = nullptr;
    QComboBox* m_manufacturer = nullptr;
    QComboBox* m_antenna = nullptr;
    QComboBox* m_method = nullptr;
    QLineEdit* m_measuredHeight = nullptr;
    QLineEdit* m_antennaHeight = nullptr;
    PropertyMessage m_message;
    QPushButton* m_apply = nullptr;
};

} // namespace DuVazuVa
