#include "editors/ObservationBatchEditor.h"

#include "editors/EditorTexts.h"
#include "editors/ObservationFields.h"
#include "gnss/baselines/RtklibPrograms.h"
#include "tables/GnssTexts.h"
#include "tables/MeasurementMethod.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace JqService::Gnss;

namespace {

constexpr char EditedProperty[] = "batchEdited";

bool IsEdited(const QWidget* field)
{
    return field->property(EditedProperty).toBool();
}

/// What `valueOf` gives for every file, or nothing when they differ.
template <class ValueOf>
auto CommonValue(const std::vector<const ObservationFile*>& files, ValueOf valueOf)
{
    const auto first = valueOf(*files.front());
    const auto agrees = [&](const ObservationFile* file) { return valueOf(*file) == first; };
    return std::ranges::all_of(files, agrees) ? std::make_optional(first) : std::nullopt;
}

/// The one entry with exactly the file's antenna name and, if stored, manufacturer; else -1.
int FindAntenna(const std::vector<AntennaModel>& models, const ObservationFile& file)
{
    std::optional<std::string> manufacturer;
    try {
        if (!file.antennaSnapshot.empty())
            manufacturer = ReadAntennaSnapshotModel(file).manufacturer;
    } catch (const std::exception&) {
        return -1;
    }
    const auto matches = [&](const AntennaModel& model) {
        return model.name == file.antenna && (!manufacturer || model.manufacturer == manufacturer);
    };
    return std::ranges::count_if(models, matches) == 1
               ? int(std::ranges::find_if(models, matches) - models.begin())
               : -1;
}

} // namespace

ObservationBatchEditor::ObservationBatchEditor(GnssContext& context, PropertyTree& tree,
                                               const Files& files, SharedAntennaLibrary library)
    : PropertyEditor(context, tree), m_ids(selection().observationIds()),
      m_revision(controller().Revision()), m_library(std::move(library))
{
    Row* group = tree.addGroup("观测属性");
    tree.addValue(group, "选择范围", QString("已选 %1 个观测文件").arg(files.size()));
    addModeRow(group, files);
    addAntennaRow(group, files);
    addHeightRows(group, files);
    m_message = tree.addMessage(group, {}, "gnssObservationEditMessage");
    showHint();
    m_apply = tree.addButton(group, "应用", "apply", "gnssObservationApply");
    m_apply->setEnabled(false);

    for (QComboBox* choice : {m_mode, m_antenna, m_method})
        connect(choice, &QComboBox::activated, this, [this, choice] { markEdited(choice); });
    connect(m_mode, &QComboBox::activated, this, &ObservationBatchEditor::showHint);
    connect(m_height, &QLineEdit::textEdited, this, [this] { markEdited(m_height); });
    connect(m_apply, &QPushButton::clicked, this, &ObservationBatchEditor::store);
    watchInputs({m_mode, m_antenna, m_method, m_height});
}

QString ObservationBatchEditor::store()
{
    if (state().isLocked())
        return {};
    const QString error = write();
    m_message.setText(error);
    if (error.isEmpty()) {
        forgetEdits();
        state().refresh();
    }
    return error;
}

void ObservationBatchEditor::addModeRow(Row* group, const Files& files)
{
    m_mode = AddModeChoice(tree(), group);
    if (const auto mode = CommonValue(files, [](const auto& file) { return file.mode; }))
        m_mode->setCurrentText(ToQString(*mode));
    if (std::ranges::any_of(files, [](const auto* file) { return HasRecordPoints(*file); })) {
        m_mode->setEnabled(false);
        m_mode->setToolTip("所选观测含记录点，不能批量修改动静态类型。");
    }
}

void ObservationBatchEditor::addAntennaRow(Row* group, const Files& files)
{
    const auto& models = m_library->models;
    m_antenna =
        AddChoice(tree(), group, "天线类型", "gnssObservationAntennaEdit", "多个值或未知天线");
    for (int index = 0; const AntennaModel& model : models)
        m_antenna->addItem(ToQString(model.manufacturer + " / " + model.name), index++);
    const auto antennaOf = [&](const auto& file) { return FindAntenna(models, file); };
    m_antenna->setCurrentIndex(CommonValue(files, antennaOf).value_or(-1));
    m_antenna->setEnabled(!models.empty());
}

void ObservationBatchEditor::addHeightRows(Row* group, const Files& files)
{
    const auto methodOf = [](const auto& file) { return DescribeMeasurementMethod(file).method; };
    m_method = AddMethodChoice(tree(), group, "多个值或未确认");
    m_method->setCurrentIndex(CommonValue(files, methodOf).value_or(-1));

    const auto height = CommonValue(files, StoredMeasuredHeight);
    m_height = AddMeasuredHeightEdit(tree(), group, height.value_or(std::nullopt));
    if (!height)
        m_height->setPlaceholderText("多个值");
    m_height->setToolTip("批量设置文件量高；各记录点保留自己的原始量高。");
}

void ObservationBatchEditor::showHint()
{
    const bool kinematic = m_mode->currentText() == ObservationMode::Kinematic;
    const std::string problem = kinematic ? JqIO::Gnss::RtklibProblem() : std::string();
    m_message.setText(problem.empty() ? m_library->error : ToQString(problem));
}

void ObservationBatchEditor::markEdited(QWidget* field)
{
    field->setProperty(EditedProperty, true);
    m_apply->setEnabled(true);
}

QString ObservationBatchEditor::write()
{
    if (controller().Revision() != m_revision)
        return "工程或选择范围已变化，请重新选择观测后修改。";

    std::optional<std::string> mode;
    std::optional<AntennaModel> antenna;
    std::optional<AntennaHeightMethod> method;
    std::optional<double> height;
    if (IsEdited(m_mode))
        mode = ToUtf8StdString(m_mode->currentText());
    if (IsEdited(m_antenna)) {
        if (m_antenna->currentIndex() < 0)
            return "请选择天线类型";
        antenna = m_library->models[m_antenna->currentData().toInt()];
    }
    if (IsEdited(m_method)) {
        if (m_method->currentIndex() < 0)
            return "请选择量至";
        method = AntennaHeightMethod(m_method->currentIndex());
    }
    if (IsEdited(m_height)) {
        height = ReadMeasuredHeight(m_height->text());
        if (!height)
            return InvalidHeightText;
    }
    return ToQString(
        controller().BatchUpdateObservations(ToUtf8List(m_ids), mode, antenna, method, height));
}

} // namespace DuVazuVa
