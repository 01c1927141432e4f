#pragma once

#include "editors/PropertyEditor.h"

namespace DuVazuVa {

/// A station's geodetic and geocentric coordinates; each form follows while the other is typed.
/// The button is enabled only while the six edits show what it would write.
class StationEditor : public PropertyEditor {
public:
    StationEditor(GnssContext& context, PropertyTree& tree,
                  const JqDomain::Gnss::CoordinateRow& station);

    QString store() override;

private:
    enum Form { Geodetic = 0, Geocentric = 1 };
    struct Field {
        QLineEdit* edit = nullptr;
        bool refused = false; // its text isn't what the coordinates hold
    };

    void addCoordinateGroups();
    void addFields(Row* group, Form form, const QStringList& labels);
    void showCoordinates(Form form, bool staysEdited = false);
    void onEdited(Form form, int axis);
    void showHint(const QString& hint);

    std::string m_name;
    std::array<JqDomain::Gnss::Triple, 2> m_coordinates{};
    std::array<std::array<Field, 3>, 2> m_fields{};
    PropertyMessage m_hint;
    QPushButton* m_apply = nullptr;
};

} // namespace DuVazuVa
