#pragma once

#include "editors/PropertyEditor.h"
#include "tables/RecordPointLinks.h"

namespace DuVazuVa {

/// Rows inside another editor's group that rename a record point and set its measured height.
class RecordPointEditor : public PropertyEditor {
public:
    RecordPointEditor(GnssContext& context, PropertyTree& tree, Row* group, const QString& label,
                      RecordPointLink link, const QString& name);

    QString store() override;

private:
    void addHeightRows(Row* group, const JqDomain::Gnss::ObservationOccupation& point);
    bool isHeightChanged() const;
    void updateButton();
    /// Returns the user's message.
    QString write(const QString& name, std::optional<double> height);

    RecordPointLink m_link;
    std::uint64_t m_revision;
    QString m_shownName;
    QString m_shownHeight;
    QLineEdit* m_name;
    QLineEdit* m_height = nullptr; // null for a file without record points
    PropertyMessage m_error;
    QPushButton* m_apply = nullptr;
};

} // namespace DuVazuVa
