#pragma once

#include "editors/AntennaLibraryCache.h"
#include "editors/PropertyEditor.h"

class QComboBox;

namespace DuVazuVa {

/// Several observation files at once. A field shows a value where all agree, and is written only
/// when the user has touched it.
class ObservationBatchEditor : public PropertyEditor {
public:
    /// `files` are those of the selection's `observationIds`.
    ObservationBatchEditor(GnssContext& context, PropertyTree& tree,
                           const std::vector<const JqDomain::Gnss::ObservationFile*>& files,
                           SharedAntennaLibrary library);

    QString store() override;

private:
    using Files = std::vector<const JqDomain::Gnss::ObservationFile*>;

    void addModeRow(Row* group, const Files& files);
    void addAntennaRow(Row* group, const Files& files);
    void addHeightRows(Row* group, const Files& files);
    void showHint();
    void markEdited(QWidget* field);
    /// Returns the user's error text.
    QString write();

    QStringList m_ids;
    std::uint64_t m_revision;
    SharedAntennaLibrary m_library;
    QComboBox* m_mode = nullptr;
    QComboBox* m_antenna = nullptr;
    QComboBox* m_method = nullptr;
    QLineEdit* m_height = nullptr;
    PropertyMessage m_message;
    QPushButton* m_apply = nullptr;
};

} // namespace DuVazuVa
