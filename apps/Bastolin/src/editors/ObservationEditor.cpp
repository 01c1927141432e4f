#include "editors/ObservationEditor.h"

#include "ErrorText.h"
#include "editors/ObservationFields.h"
#include "editors/PpkBaseGroup.h"
#include "gnss/AntennaAssignment.h"
#include "gnss/baselines/RtklibPrograms.h"
#include "tables/GnssTexts.h"
#include "tables/NumberEdit.h"

#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace JqService::Gnss;

namespace {

constexpr char NoModelsHint[] =
    "\n天线库中还没有型号：请在“观测文件”页打开“天线管理器”，新增型号并填写斜高半径 r 和 H0。";

/// Receivers and libraries spell one antenna with other case and spacing.
QString NormalizedName(const std::string& name)
{
    return ToQString(name).toUpper().remove(' ').remove('\t');
}

QString CurrentErrorText()
{
    return ToQString(JqShared::CurrentErrorText());
}

QString SatelliteCountsText(const ObservationFile& file)
{
    QStringList counts;
    for (const auto& [system, count] : file.satelliteCounts)
        counts << ToQString(system) + "：" + QString::number(count);
    return counts.isEmpty() ? "尚无统计" : counts.join("、");
}

} // namespace

ObservationEditor::ObservationEditor(GnssContext& context, PropertyTree& tree,
                                     const ObservationFile& file, SharedAntennaLibrary library)
    : PropertyEditor(context, tree), m_stored(file), m_revision(controller().Revision()),
      m_library(std::move(library)), m_storedMethod(DescribeMeasurementMethod(file)),
      m_note(m_library->error)
{
    matchAntenna();
    Row* group = tree.addGroup("观测属性");
    m_station =
        tree.addLineEdit(group, "点号", "gnssObservationStationEdit", ToQString(file.station));
    m_mode = AddModeChoice(tree, group);
    m_mode->setCurrentText(ToQString(file.mode));
    m_mode->setEnabled(!HasRecordPoints(file));
    tree.addValue(group, "接收机", ToQString(file.receiver));
    tree.addValue(group, "SN", ToQString(file.receiverSerial));
    addAntennaRows(group);
    addHeightRows(group);
    m_message = tree.addMessage(group, {}, "gnssObservationEditMessage");
    m_message.hiddenWhenEmpty = true;
    m_apply = tree.addButton(group, "应用", "apply", "gnssObservationApply");
    if (IsStaticObservation(file))
        AddPpkBaseCoordinateGroup(tree, controller(), file.id);
    addFileGroups();

    for (QLineEdit* edit : {m_station, m_measuredHeight})
        connect(edit, &QLineEdit::textChanged, this, &ObservationEditor::preview);
    connect(m_manufacturer, &QComboBox::currentIndexChanged, this,
            &ObservationEditor::fillAntennaNames);
    for (QComboBox* choice : {m_mode, m_manufacturer, m_antenna, m_method})
        connect(choice, &QComboBox::currentIndexChanged, this, &ObservationEditor::preview);
    connect(m_apply, &QPushButton::clicked, this, &ObservationEditor::store);
    preview();
    watchInputs({m_station, m_mode, m_manufacturer, m_antenna, m_method, m_measuredHeight});
}

void ObservationEditor::matchAntenna()
{
    try {
        if (!m_stored.antennaSnapshot.empty())
            m_storedAntenna = ReadAntennaSnapshotModel(m_stored);
    } catch (...) {
        m_note = CurrentErrorText();
    }
    if (m_stored.antenna.empty())
        return;

    const QString name = NormalizedName(m_stored.antenna);
    const QString maker = m_storedAntenna ? NormalizedName(m_storedAntenna->manufacturer) : "";
    const auto matches = [&](const AntennaModel& model) {
        return NormalizedName(model.name) == name &&
               (maker.isEmpty() || NormalizedName(model.manufacturer) == maker);
    };
    const auto& models = m_library->models;
    if (std::ranges::count_if(models, matches) == 1)
        m_matchedIndex = int(std::ranges::find_if(models, matches) - models.begin());
}

void ObservationEditor::addAntennaRows(Row* group)
{
    QStringList manufacturers;
    for (const AntennaModel& model : m_library->models)
        manufacturers << ToQString(model.manufacturer);
    manufacturers.removeDuplicates();
    m_manufacturer = AddChoice(tree(), group, "厂商", "gnssObservationManufacturerEdit", "未知厂商",
                               manufacturers);
    if (m_matchedIndex >= 0)
        m_manufacturer->setCurrentText(ToQString(m_library->models[m_matchedIndex].manufacturer));
    m_antenna = AddChoice(tree(), group, "天线型号", "gnssObservationAntennaEdit", "未知天线");
    fillAntennaNames();
}

void ObservationEditor::fillAntennaNames()
{
    const QSignalBlocker blocker(m_antenna);
    m_antenna->clear();
    if (m_manufacturer->currentIndex() < 0)
        return;
    const std::string manufacturer = ToUtf8StdString(m_manufacturer->currentText());
    for (int index = 0; const AntennaModel& model : m_library->models) {
        if (model.manufacturer == manufacturer)
            m_antenna->addItem(ToQString(model.name), index);
        ++index;
    }
    m_antenna->setCurrentIndex(m_antenna->findData(m_matchedIndex));
}

void ObservationEditor::addHeightRows(Row* group)
{
    const bool perPoint = !m_stored.occupations.empty();
    m_method = AddMethodChoice(tree(), group, perPoint ? m_storedMethod.text : "请选择量至");
    m_method->setCurrentIndex(m_storedMethod.method);
    if (perPoint)
        m_method->setToolTip(m_storedMethod.detail +
                             "\n主动选择量至会统一设置本文件所有记录点，各点保留自己的原始量高。");
    m_measuredHeight = AddMeasuredHeightEdit(tree(), group, StoredMeasuredHeight(m_stored));
    m_shownHeight = m_measuredHeight->text();
    m_antennaHeight = tree().addLineEdit(group, "天线高 (m)", "gnssObservationHeightEdit");
    m_antennaHeight->setReadOnly(true);
    m_antennaHeight->setPlaceholderText("未提供");
    m_antennaHeight->setToolTip("根据量高、量至和天线类型自动计算");
}

void ObservationEditor::addFileGroups()
{
    const ObservationFile& file = m_stored;
    const QDir projectFolder = QFileInfo(state().projectPath()).absoluteDir();
    Row* group = tree().addGroup("观测文件");
    tree().addValue(group, "名称", ToQString(file.name));
    tree().addValue(group, "状态", ToQString(file.status));
    if (!file.importWarnings.empty())
        tree().addValue(group, "导入提示", ToQStringList(file.importWarnings).join('\n'));
    tree().addValue(group, "路径", projectFolder.relativeFilePath(ToQString(file.path)));
    tree().addValue(group, "数据格式版本", ToQString(file.version));
    tree().addValue(group, "源时间系统", ToQString(file.timeSystem));

    group = tree().addGroup("H/E/N 偏心", false);
    for (const auto& [label, axis] : {std::pair("H (m)", 2), {"E (m)", 0}, {"N (m)", 1}})
        tree().addValue(group, label,
                        file.hasAntennaDelta ? FormatNumberText(file.antennaDelta[axis])
                                             : "未提供");

    tree().addValue(tree().addGroup("卫星统计", false), "卫星类型", SatelliteCountsText(file));

    group = tree().addGroup("近似地心坐标", false);
    for (const auto& [label, axis] : {std::pair("X (m)", 0), {"Y (m)", 1}, {"Z (m)", 2}})
        tree().addValue(group, label,
                        file.hasPosition ? FormatNumberText(file.position[axis]) : "");

    group = tree().addGroup("关联导航", false);
    for (const QString& path : ToQStringList(file.navigation))
        tree().addValue(group, QFileInfo(path).fileName(), path);
}

int ObservationEditor::chosenAntennaIndex() const
{
    return m_antenna->currentIndex() < 0 ? -1 : m_antenna->currentData().toInt();
}

const AntennaModel* ObservationEditor::chosenAntenna() const
{
    const int index = chosenAntennaIndex();
    if (index < 0)
        return nullptr;
    return index == m_matchedIndex && m_storedAntenna ? &*m_storedAntenna
                                                      : &m_library->models[index];
}

bool ObservationEditor::isHeightModified() const
{
    const bool awaitsConversion =
        m_storedMethod.method >= 0 &&
        !std::ranges::all_of(m_stored.occupations, &ObservationOccupation::hasAntennaDelta);
    return awaitsConversion || m_measuredHeight->text() != m_shownHeight ||
           m_method->currentIndex() != m_storedMethod.method ||
           chosenAntennaIndex() != m_matchedIndex;
}

AntennaHeightMethod ObservationEditor::chosenMethod() const
{
    int method = m_method->currentIndex();
    if (method < 0 && !m_storedMethod.unrecognised) // the record points differ, and keep their own
        method = MeasurementMethodIndex(ToQString(m_stored.measurementMethod));
    Require(method >= 0, "请选择量至；" + ToUtf8StdString(m_storedMethod.detail));
    return AntennaHeightMethod(method);
}

ObservationFile ObservationEditor::editedFile() const
{
    ObservationFile file = m_stored;
    if (m_mode->currentIndex() >= 0)
        file.mode = ToUtf8StdString(m_mode->currentText());
    file.station = ToUtf8StdString(m_station->text().trimmed());
    Require(!file.station.empty(), "点号不能为空");
    if (isHeightModified()) {
        bool ok = false;
        const double height = ReadNumericEdit(m_measuredHeight, &ok);
        Require(ok, "请填写有效的量高");
        ApplyMeasuredAntennaHeight(file, chosenAntenna(), chosenMethod(), height,
                                   m_method->currentIndex() >= 0);
    }
    return file;
}

void ObservationEditor::preview()
{
    ObservationFile file;
    try {
        file = editedFile();
    } catch (...) {
        m_antennaHeight->clear();
        m_message.setText(CurrentErrorText() + (m_library->models.empty() ? NoModelsHint : ""));
        m_apply->setEnabled(false);
        return;
    }
    m_antennaHeight->setText(
        file.hasAntennaDelta ? FormatNumberText(ObservationAntennaHeight(file), 4) : "");

    QStringList lines{m_note};
    if (const auto method = DescribeMeasurementMethod(file);
        method.unrecognised && !file.occupations.empty())
        lines << method.detail.section('\n', 0, 0);
    if (IsKinematicObservation(file))
        lines << ToQString(JqIO::Gnss::RtklibProblem());
    lines.removeAll(QString());
    m_message.setText(lines.join('\n'));
    m_apply->setEnabled(m_station->text() != ToQString(m_stored.station) ||
                        file.mode != m_stored.mode || isHeightModified());
}

QString ObservationEditor::store()
{
    if (state().isLocked())
        return {};
    try {
        Require(controller().Revision() == m_revision, "工程已变化，请重新选择观测后修改。");
        RequireNoError(controller().UpdateObservationFile(editedFile(), false));
    } catch (...) {
        const QString error = CurrentErrorText();
        m_message.setText(error);
        return error;
    }
    forgetEdits();
    state().refresh();
    return {};
}

} // namespace DuVazuVa
