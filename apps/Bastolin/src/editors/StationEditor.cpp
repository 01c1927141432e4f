#include "editors/StationEditor.h"

#include "editors/EditorTexts.h"
#include "editors/RecordPointEditor.h"
#include "gnss/baselines/StationCoordinate.h"
#include "tables/GnssTexts.h"
#include "text/FiniteNumber.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using JqService::Gnss::IsNearEarthSurface;

namespace {

/// What the user typed last stands before what was computed. Before any adjustment a station starts
/// from its approximate position, or the coordinate of a PPK base could never be entered.
std::optional<Triple> ShownCoordinate(const GnssStateController& state,
                                      const CoordinateRow& station)
{
    std::optional<Triple> geodetic;
    if (station.xyz && (station.position || !station.adjusted))
        geodetic = state.controller().ConvertGeodetic(*station.xyz, true);
    for (const ApproximateStation& typed : state.project().approximateStations)
        if (typed.id == station.name && typed.source == TypedStationSource)
            geodetic = typed.geodetic;
    return geodetic;
}

} // namespace

StationEditor::StationEditor(GnssContext& context, PropertyTree& tree, const CoordinateRow& station)
    : PropertyEditor(context, tree), m_name(station.name)
{
    Row* group = tree.addGroup("站点");
    const auto links = RecordPointLinks(project());
    if (const auto link = links.find(m_name); link != links.end())
        new RecordPointEditor(context, tree, group, "点号", link->second, ToQString(m_name));
    else
        tree.addValue(group, "点号", ToQString(m_name));

    const auto geodetic = ShownCoordinate(state(), station);
    if (!geodetic) {
        tree.addValue(group, "坐标", "暂无坐标，等待解算");
        return;
    }
    m_coordinates[Geodetic] = *geodetic;
    m_coordinates[Geocentric] = controller().ConvertGeodetic(m_coordinates[Geodetic], false);
    addCoordinateGroups();
}

void StationEditor::addCoordinateGroups()
{
    Row* geodetic = tree().addGroup("站点大地坐标");
    addFields(geodetic, Geodetic, {"纬度 B", "经度 L", "大地高 h (m)"});
    m_hint = tree().addMessage(geodetic, "提示", "gnssStationHint");
    if (state().findControl(ToQString(m_name)))
        tree().addValue(geodetic, "控制坐标",
                        "控制点坐标请在“控制点”页修改；这里填写的只作近似坐标");
    tree().addValue(geodetic, "源椭球", ToQString(project().sourceEllipsoid.name));
    if (tree().findValueRow("ppkBasePlannedSource"))
        tree().addValue(geodetic, "坐标用途", "PPK 实际来源见上方“PPK 基站坐标”");

    Row* geocentric = tree().addGroup("地心坐标");
    addFields(geocentric, Geocentric, {"X (m)", "Y (m)", "Z (m)"});
    m_apply = tree().addButton(geocentric, "应用站点坐标", "apply", "gnssStationApply");
    connect(m_apply, &QPushButton::clicked, this, [this] {
        if (const QString error = store(); !error.isEmpty())
            state().showError(error);
    });
    QList<QWidget*> inputs;
    for (const auto& form : m_fields)
        for (const Field& field : form)
            inputs << field.edit;
    watchInputs(inputs);
}

void StationEditor::addFields(Row* group, Form form, const QStringList& labels)
{
    for (int axis = 0; axis < 3; ++axis) {
        QLineEdit* edit = tree().addNumberEdit(
            group, labels[axis], "stationCoordinate" + QString::number(3 * form + axis));
        m_fields[form][axis].edit = edit;
        connect(edit, &QLineEdit::textChanged, this, [this, form, axis] { onEdited(form, axis); });
        connect(edit, &QLineEdit::editingFinished, this, [this, form] {
            if (m_apply->isEnabled())
                showCoordinates(form, true);
        });
    }
    showCoordinates(form);
}

void StationEditor::showCoordinates(Form form, bool staysEdited)
{
    const Triple& values = m_coordinates[form];
    for (int axis = 0; axis < 3; ++axis) {
        Field& field = m_fields[form][axis];
        const QSignalBlocker blocker(field.edit);
        const bool edited = staysEdited && field.edit->isModified();
        field.edit->setText(form == Geodetic ? GeodeticTexts(values, 4)[axis]
                                             : FormatNumberText(values[axis], 4));
        field.edit->setModified(edited);
        field.refused = false;
    }
}

void StationEditor::onEdited(Form form, int axis)
{
    Field& field = m_fields[form][axis];
    field.refused = true;
    const QString text = field.edit->text();
    const auto value =
        form == Geodetic && axis < 2 ? ReadAngle(text) : JqShared::FiniteNumber(text);
    if (!value)
        return showHint("请输入有效坐标");
    Triple edited = m_coordinates[form];
    edited[axis] = *value;
    if (!(form == Geodetic ? IsNearEarthSurface(edited) : IsInGeocentricRange(edited)))
        return showHint("坐标超出有效范围");

    field.refused = false;
    const Form other = form == Geodetic ? Geocentric : Geodetic;
    m_coordinates[form] = edited;
    m_coordinates[other] = controller().ConvertGeodetic(edited, other == Geodetic);
    showCoordinates(other);
    const bool complete = std::ranges::none_of(m_fields[form], &Field::refused) &&
                          IsNearEarthSurface(m_coordinates[Geodetic]);
    showHint(complete ? "" : "请补全有效坐标");
}

void StationEditor::showHint(const QString& hint)
{
    m_hint.setText(hint);
    m_apply->setEnabled(hint.isEmpty());
}

QString StationEditor::store()
{
    if (state().isLocked())
        return {};
    if (!m_apply->isEnabled())
        return m_hint.label->text();
    const auto [latitude, longitude, height] = m_coordinates[Geodetic];
    const std::string error = controller().SetStationGeodetic(m_name, latitude, longitude, height);
    if (!error.empty())
        return ToQString(error); // what was typed stays
    forgetEdits();
    state().appendLog("已更新站点坐标，关联 PPK 成果待重算");
    state().refresh();
    return {};
}

} // namespace DuVazuVa
