#include "converter/T47Fields.h"

#include "ErrorText.h"
#include "Errors.h"
#include "app/LastDirectory.h"
#include "coordinates/T47ParameterWorkflow.h"
#include "coordinates/T47PointChain.h"
#include "forms/CentralMeridianEdit.h"
#include "forms/ErrorLabel.h"
#include "forms/WaitCursor.h"
#include "text/AngleText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QComboBox>
#include <QFileInfo>
#include <QFormLayout>
#include <QLineEdit>

namespace RoVuzizUi {

using namespace JqDomain;

namespace {

constexpr char NothingRead[] = "加载T47参数后显示";

/// Whatever sets the plane apart from the ordinary one, so that the user recognises it.
QString DescribePlane(const T47ParameterSet& set)
{
    const auto plane = JqAlgorithm::OwnSourcePlane(set, {});
    const auto number = [](double value) {
        return ToQString(JqShared::FormatShortestNumber(value));
    };
    QString text = "T47 投影面（";
    if (plane.ellipsoid.semiMajorAxis != EllipsoidParameters().semiMajorAxis)
        text += ToQString(plane.ellipsoid.name) + " 椭球，";
    text += "投影面高 " + number(plane.projectionHeight);
    if (plane.falseEasting != 500000)
        text += "，东向加常数 " + number(plane.falseEasting);
    if (plane.falseNorthing != 0)
        text += "，北向加常数 " + number(plane.falseNorthing);
    if (plane.includeZone)
        text += "，带带号";
    if (plane.scaleFactor != 1)
        text += "，尺度 " + number(plane.scaleFactor);
    if (!plane.northPositive)
        text += "，X 向南";
    if (!plane.eastPositive)
        text += "，Y 向西";
    return text + "）";
}

T47ParameterSet ReadUsableSet(const QString& path)
{
    const auto loaded = JqWorkflow::T47ParameterWorkflow::LoadParameterFile(path.toStdString());
    Require(loaded.success, loaded.message.empty() ? "T47 参数文件校验失败"
                                                   : "T47 参数文件无效，" + loaded.message);
    Require(loaded.parameters.IsUsable(), "T47 参数文件校验失败");
    (void)JqAlgorithm::T47CentralMeridian(loaded.parameters); // throws for a text that is none
    return loaded.parameters;
}

} // namespace

T47Fields::T47Fields(const Chooser& chooser, std::function<QStringList()> inputs, QObject* parent)
    : QObject(parent), m_key(chooser.key), m_inputs(std::move(inputs)),
      m_file(new PathField(PathField::OpenFile, chooser)), m_t47Meridian(new QLineEdit),
      m_sourceMeridian(MakeCentralMeridianEdit()), m_plane(new QComboBox),
      m_missing(new ErrorLabel), m_keptFile(m_kept.add(m_file, "T47参数文件 %1")),
      m_keptMeridian(m_kept.add(m_sourceMeridian, "原始坐标中央子午线 %1")),
      m_keptPlane(m_kept.add(m_plane, "原始坐标所在平面 %1"))
{
    m_t47Meridian->setReadOnly(true);
    m_t47Meridian->setFocusPolicy(Qt::NoFocus);
    m_t47Meridian->setPlaceholderText(NothingRead);
    m_plane->setPlaceholderText("请选择");
    connect(m_file, &PathField::pathChanged, this, [this](const QString& path) {
        // Not only once the field is left: the button that he is heading for may wait for this.
        if (m_file->edit()->isModified() && QFileInfo(path).isFile())
            onFileEntered();
        emit changed();
    });
    connect(m_sourceMeridian, &QLineEdit::textChanged, this, [this] {
        m_isOwnMeridian = false;
        updateRows();
    });
    connect(m_plane, &QComboBox::currentIndexChanged, this, &T47Fields::updateRows);
    connect(&m_kept, &KeptValues::takenOver, this, &T47Fields::takenOver);
    connect(&m_kept, &KeptValues::served, this, &T47Fields::keepJob);
    connect(m_file, &PathField::pathChosen, this, &T47Fields::onFileEntered);
    connect(m_file->edit(), &QLineEdit::editingFinished, this, [this] {
        if (m_file->edit()->isModified())
            onFileEntered();
    });
}

void T47Fields::addRowsTo(QFormLayout* form)
{
    m_form = form;
    form->addRow("T47参数文件：", m_file);
    form->addRow("T47中央子午线：", m_t47Meridian);
    form->addRow("原始坐标中央子午线：", m_sourceMeridian);
    form->addRow("原始坐标所在平面：", m_plane);
    form->addRow(m_missing);
    updateRows();
}

QString T47Fields::settingsKey(const char* name) const
{
    return m_key.section('.', 0, 0) + '.' + name;
}

QList<std::pair<KeptValue*, const char*>> T47Fields::jobKeys() const
{
    return {{m_keptFile, "T47Job"}, {m_keptMeridian, "MeridianJob"}, {m_keptPlane, "PlaneJob"}};
}

void T47Fields::restoreJob()
{
    m_file->restore(m_key + "Value");
    std::string ignored;
    const bool read =
        !m_file->path().isEmpty() && JqShared::Attempt(&ignored, [this] { readFile(); });
    readInputs();
    m_kept.showData(jobData(), false);
    const QSettings store = JqShared::OpenLastDirectorySettings();
    const auto stored = [&](const char* name) { return store.value(settingsKey(name)); };
    if (const QString meridian = stored("SourceMeridian").toString(); !meridian.isEmpty()) {
        m_sourceMeridian->setText(meridian);
        m_isOwnMeridian = meridian == stored("FollowedMeridian").toString();
    }
    if (read)
        m_plane->setCurrentIndex(m_plane->findText(stored("SourcePlane").toString()));
    for (const auto& [value, name] : jobKeys()) {
        const QVariant job = stored(name);
        value->belongTo(job.isValid() ? JobData::Restored(job) : m_kept.data()); // left beside them
    }
    m_keepsJob = true;
    updateRows();
}

void T47Fields::keepJob() const
{
    if (!m_keepsJob)
        return;
    // With the file that the rest speaks of: another window may have stored its own.
    m_file->remember(m_key + "Value");
    QSettings store = JqShared::OpenLastDirectorySettings();
    const QString meridian = m_sourceMeridian->text();
    store.setValue(settingsKey("SourceMeridian"), meridian);
    store.setValue(settingsKey("SourcePlane"), m_plane->currentText());
    store.setValue(settingsKey("FollowedMeridian"), m_isOwnMeridian ? meridian : QString());
    for (const auto& [value, name] : jobKeys())
        store.setValue(settingsKey(name), value->job().stored());
}

const T47ParameterSet& T47Fields::readParameters()
{
    const auto meridians = [this] { return fileMeridian() + m_sourceMeridian->text(); };
    const QString shown = meridians();
    readFile();
    if (m_isOwnMeridian)
        showOwnMeridian();
    Require(meridians() == shown, "T47 文件的中央子午线已改变，请核对原始坐标中央子午线后再开始");
    RequireNoError(missingDetail());
    if (hasOwnMeridian() && !m_keptMeridian->isTakenOver(m_kept.data()))
        m_keptMeridian->serve(m_kept.data()); // it was typed for them
    m_kept.noteResult();
    return m_parameters;
}

void T47Fields::readFile()
{
    QString failure;
    try {
        m_parameters = ReadUsableSet(m_file->path());
    } catch (const std::exception& error) {
        failure = error.what();
        m_parameters = {};
    }
    const bool isOther = m_file->path() != m_readFile;
    if (failure.isEmpty())
        m_readFile = m_file->path();
    const bool hasMeridian = failure.isEmpty() && JqAlgorithm::T47CentralMeridian(m_parameters);
    m_t47Meridian->setText(hasMeridian ? ToQString(m_parameters.centralMeridianText) : QString());
    m_t47Meridian->setPlaceholderText(failure.isEmpty() ? "参数没有中央子午线" : NothingRead);
    if (const QString plane = failure.isEmpty() ? DescribePlane(m_parameters) : QString();
        isOther || m_plane->findText(plane) < 0) {
        m_plane->clear();
        m_plane->addItem("标准高斯投影（投影面高 0）", int(SourcePlane::Ordinary));
        m_plane->addItem(plane, int(SourcePlane::OfSet));
        m_plane->setCurrentIndex(-1); // neither is a safe guess
    }
    updateRows();
    if (!failure.isEmpty())
        ThrowRuntimeError(failure);
}

void T47Fields::onFileEntered()
{
    m_file->edit()->setModified(false);
    if (std::string error; !JqShared::Attempt(&error, [this] { readFile(); })) {
        emit fileRefused(ToQString(error));
        return;
    }
    m_kept.renew(m_keptFile);
    const QString before = m_sourceMeridian->text();
    if (m_isOwnMeridian || source().centralMeridian == 0)
        showOwnMeridian();
    updateRows();
    const QString now = m_sourceMeridian->text();
    QString report = "已读取T47中央子午线 " + m_t47Meridian->text();
    if (before != now && before != UnsetCentralMeridianText)
        report += "，原始坐标中央子午线已随之修改，原为 " + before;
    else if (now != fileMeridian())
        report += (m_isOwnMeridian ? "，原始坐标中央子午线按数据自带的坐标系为 "
                                   : "，原始坐标中央子午线仍为 ") +
                  now;
    emit fileRead(report);
}

QString T47Fields::fileMeridian() const
{
    const auto meridian = JqAlgorithm::T47CentralMeridian(m_parameters);
    return meridian ? ToQString(JqShared::FormatDmsAngle(*meridian, 'E'))
                    : QString(UnsetCentralMeridianText);
}

/// Should others of the data declare another system, a question follows.
QString T47Fields::ownMeridian() const
{
    return m_declaredMeridian != 0 && m_parameters.IsUsable()
               ? ToQString(JqShared::FormatDmsAngle(m_declaredMeridian, 'E'))
               : fileMeridian();
}

/// Then it needs no mark, whoever typed it.
bool T47Fields::hasOwnMeridian() const
{
    return m_sourceMeridian->text() == ownMeridian();
}

void T47Fields::showOwnMeridian()
{
    m_sourceMeridian->setText(ownMeridian());
    m_isOwnMeridian = true;
}

/// Reads only what it hasn't read yet.
void T47Fields::readInputs()
{
    const WaitCursor waiting; // a second for a thousand rasters
    QList<Input> listed;
    for (const QString& path : m_inputs()) {
        const QDateTime modified = QFileInfo(path).lastModified();
        if (!modified.isValid())
            continue; // perhaps still being typed
        const auto known = std::ranges::find_if(m_listed, [&](const Input& input) {
            return input.path == path && input.modified == modified;
        });
        if (known != m_listed.end()) {
            listed << *known;
            continue;
        }
        Input& input = listed.emplaceBack(path, modified);
        (void)JqShared::Attempt(nullptr, [&] { input.extent = m_readExtent(path); });
    }
    m_listed = std::move(listed);
    m_declaredMeridian = 0;
    for (Input& input : m_listed) {
        if (!input.meridian && m_readMeridian) {
            input.meridian = 0;
            (void)JqShared::Attempt(nullptr, [&] { input.meridian = m_readMeridian(input.path); });
        }
        m_declaredMeridian = input.meridian.value_or(0);
        if (m_declaredMeridian != 0)
            return;
    }
}

JobData T47Fields::jobData() const
{
    const auto [meridian, plane, isConfirmed] = source();
    const double height = plane == SourcePlane::OfSet ? m_parameters.projectionHeight : 0;
    JobData data;
    for (const Input& input : m_listed)
        if (input.extent)
            data.add(JobData::OfFile(input.path,
                                     JqAlgorithm::PlaceOnPlane(*input.extent, meridian, height)));
    return data;
}

void T47Fields::showData()
{
    readInputs();
    if (m_isOwnMeridian && m_parameters.IsUsable())
        showOwnMeridian();
    m_kept.showData(jobData());
    updateRows();
}

SourceCoordinates T47Fields::source() const
{
    SourceCoordinates source;
    const std::string meridian = m_sourceMeridian->text().toStdString();
    if (JqShared::IsValidCentralMeridianText(meridian))
        JqShared::ReadCentralMeridian(meridian, source.centralMeridian);
    if (const QVariant plane = m_plane->currentData(); plane.isValid())
        source.plane = SourcePlane(plane.toInt());
    return source;
}

std::string T47Fields::missingDetail() const
{
    return m_parameters.IsUsable() ? JqAlgorithm::MissingSourceDetail(m_parameters, source()) : "";
}

bool T47Fields::isComplete() const
{
    return !m_file->path().isEmpty() && m_parameters.IsUsable() && missingDetail().empty();
}

void T47Fields::updateRows()
{
    const bool asksForPlane =
        m_parameters.IsUsable() &&
        JqAlgorithm::LeavesSourcePlaneOpen(m_parameters, source().centralMeridian);
    if (m_form)
        m_form->setRowVisible(m_plane, asksForPlane);
    if (const std::string missing = missingDetail(); !missing.empty())
        m_missing->showError(ToQString(missing));
    else
        m_missing->hide();
    m_kept.correctData(jobData()); // the meridian tells where they lie
    m_kept.setUsed(QList{m_keptFile} + QList<KeptValue*>(!hasOwnMeridian(), m_keptMeridian) +
                   QList<KeptValue*>(asksForPlane, m_keptPlane));
    keepJob();
    emit changed();
}

QString T47Fields::madeWith() const
{
    const QString values = m_kept.madeWith();
    return hasOwnMeridian() && source().centralMeridian != 0
               ? values.chopped(1) + "，" + m_keptMeridian->description() + "）"
               : values;
}

void T47Fields::setEnabled(bool enabled)
{
    for (QWidget* field :
         std::initializer_list<QWidget*>{m_file, m_t47Meridian, m_sourceMeridian, m_plane})
        field->setEnabled(enabled);
}

} // namespace RoVuzizUi
