#include "baselines/GnssProcessingSettingsDialog.h"

#include "Errors.h"
#include "baselines/ProcessingOptionFields.h"
#include "forms/Layouts.h"
#include "forms/PathDrop.h"
#include "forms/PathField.h"
#include "gnss/GpsTime.h"
#include "tables/GnssTexts.h"
#include "window/DialogWidgets.h"
#include "window/NamedWidgets.h"
#include "window/WarningBox.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTabWidget>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

QLabel* Note(const QString& text, const QString& toolTip = {})
{
    QLabel* label = MakeTextLabel(text);
    label->setToolTip(toolTip);
    return label;
}

QFormLayout* KinematicOnlyForm()
{
    return Form(
        {{"", Note("以下参数仅用于自研／PPK", "静态基线使用预设模型，暂不支持自定义以下参数。")}});
}

PathField* CalibrationField()
{
    auto* field = new PathField(PathField::OpenFile,
                                {"选择天线校准文件", "天线校准 (*.atx *.pcv);;全部文件 (*)"});
    field->button()->setText("浏览…");
    field->button()->setIcon(GnssIcon("open"));
    return field;
}

QString TimeText(double gps)
{
    return gps == 0 ? QString() : FormatUtcDateTime(ToQString(GpsSecondsToUtcText(gps)));
}

/// One end of the processing window. A stored 0 means no limit, and shows the task's own end.
struct TimeField {
    QLineEdit* edit = new QLineEdit;
    double unlimited = 0; // what a stored 0 shows

    QString textOf(double stored) const { return TimeText(stored == 0 ? unlimited : stored); }

    /// Throws the user's message.
    double read(double stored) const
    {
        const QString text = edit->text().trimmed();
        if (text == textOf(stored))
            return stored;
        if (text.isEmpty() || text == textOf(0))
            return 0;
        const QDateTime time = ParseUtcDateTime(text);
        Require(time.isValid(), "请输入有效 UTC 时间，格式为 yyyy-MM-dd HH:mm:ss");
        return UtcTextToGpsSeconds(ToUtf8StdString(time.toUTC().toString(Qt::ISODateWithMs)));
    }
};

} // namespace

struct GnssProcessingSettingsDialog::Impl {
    GnssStateController& state;
    QString currentTaskId;
    QStringList selectedIds = {};

    QComboBox* scope = Named("gnssProcessingScope", new QComboBox);
    QFormLayout* basic = Form({});
    QFormLayout* ambiguity = KinematicOnlyForm();
    QFormLayout* errorModel = KinematicOnlyForm();
    ProcessingOptionFields options{basic, ambiguity, errorModel};
    QDoubleSpinBox* interval = new QDoubleSpinBox;
    TimeField start = {};
    TimeField end = {};
    PathField* receiverAntenna = CalibrationField();
    PathField* satelliteAntenna = CalibrationField();
    QPlainTextEdit* preciseFiles = new QPlainTextEdit;
    QSpinBox* traceLevel = new QSpinBox;
    QDialogButtonBox* buttons = new QDialogButtonBox(
        QDialogButtonBox::Save | QDialogButtonBox::Cancel | QDialogButtonBox::RestoreDefaults);

    ProcessingSettings stored = {}; // of the chosen scope
    ProcessingSettings loaded = {}; // the same, as the widgets gave it back

    bool isForAll() const { return SettingsScope(scope->currentIndex()) == SettingsScope::All; }

    QStringList targetIds() const
    {
        if (SettingsScope(scope->currentIndex()) == SettingsScope::Selected)
            return selectedIds;
        return isForAll() || currentTaskId.isEmpty() ? QStringList() : QStringList{currentTaskId};
    }

    QTabWidget* buildTabs()
    {
        interval->setDecimals(3);
        interval->setRange(0, 3600);
        interval->setSpecialValueText("自动：静态 10 秒／动态原始历元");
        start.edit->setPlaceholderText("留空使用共同观测起点，例 2026-03-17 04:00:00");
        end.edit->setPlaceholderText("留空使用共同观测终点");
        basic->addRow("处理采样间隔 (s)", interval);
        basic->addRow("开始时间 (UTC)", start.edit);
        basic->addRow("结束时间 (UTC)", end.edit);
        preciseFiles->setFixedHeight(100);
        TakePaths(preciseFiles, [this](const QStringList& paths) {
            preciseFiles->appendPlainText(paths.join('\n'));
        });
        traceLevel->setRange(0, 5);
        auto* files = Form({
            {"",
             Note("校准附件与精密产品仅用于自研／PPK",
                  "静态基线暂不支持天线校准附件和精密产品。未配置校准文件时使用输入的天线偏心。")},
            {"接收机天线校准", receiverAntenna},
            {"卫星天线校准", satelliteAntenna},
            {"精密产品（每行一个路径）", preciseFiles},
            {"诊断级别", traceLevel},
            {"", Note("解算资料保存在工程旁，可从基线属性打开。")},
        });

        auto* tabs = new QTabWidget;
        tabs->addTab(Panel(Column({basic, Stretch()})), "基本");
        tabs->addTab(Panel(Column({ambiguity, Stretch()})), "模糊度");
        tabs->addTab(Panel(Column({errorModel, Stretch()})), "误差模型");
        tabs->addTab(Panel(Column({files, Stretch()})), "文件与输出");
        return tabs;
    }

    void loadScope()
    {
        const QStringList ids = targetIds();
        const BaselineTask* first = state.findTask(ids.value(0));
        stored = first && first->hasOwnSettings ? first->processingSettings
                                                : state.project().processingSettings;
        start.unlimited = ids.size() == 1 ? first->startGps : 0;
        end.unlimited = ids.size() == 1 ? first->endGps : 0;
        show(stored);
        loaded = readWidgets();
        buttons->button(QDialogButtonBox::Save)->setEnabled(isForAll() || first);
    }

    void show(const ProcessingSettings& settings)
    {
        options.show(settings.options);
        interval->setValue(settings.interval);
        start.edit->setText(start.textOf(settings.startGps));
        end.edit->setText(end.textOf(settings.endGps));
        receiverAntenna->setPath(ToQString(settings.receiverAntennaFile));
        satelliteAntenna->setPath(ToQString(settings.satelliteAntennaFile));
        preciseFiles->setPlainText(ToQStringList(settings.preciseFiles).join('\n'));
        traceLevel->setValue(settings.traceLevel);
    }

    /// All but the times.
    ProcessingSettings readWidgets() const
    {
        ProcessingSettings shown;
        shown.options = options.read();
        shown.interval = interval->value();
        shown.traceLevel = traceLevel->value();
        shown.receiverAntennaFile = ToUtf8StdString(receiverAntenna->path());
        shown.satelliteAntennaFile = ToUtf8StdString(satelliteAntenna->path());
        for (const QString& line : preciseFiles->toPlainText().split('\n'))
            if (!line.trimmed().isEmpty())
                shown.preciseFiles.push_back(ToUtf8StdString(line.trimmed()));
        return shown;
    }

    /// What is stored, with the user's changes. Throws for a time that can't be read.
    ProcessingSettings edited() const
    {
        const ProcessingSettings shown = readWidgets();
        ProcessingSettings result = stored;
        for (const auto& [key, text] : shown.options) {
            if (text == loaded.options.at(key))
                continue;
            if (text.empty())
                result.options.erase(key);
            else
                result.options[key] = text;
        }
        const auto takeIfChanged = [&](auto... member) {
            ((result.*member = (shown.*member == loaded.*member ? stored : shown).*member), ...);
        };
        using Settings = ProcessingSettings;
        takeIfChanged(&Settings::interval, &Settings::traceLevel, &Settings::receiverAntennaFile,
                      &Settings::satelliteAntennaFile, &Settings::preciseFiles);
        result.startGps = start.read(stored.startGps);
        result.endGps = end.read(stored.endGps);
        result.automaticSatelliteScreening = true;
        return result;
    }
};

GnssProcessingSettingsDialog::GnssProcessingSettingsDialog(QWidget* parent,
                                                           GnssStateController& state,
                                                           const QString& currentTaskId,
                                                           const QStringList& selectedIds,
                                                           SettingsScope scope)
    : QDialog(parent), m(new Impl{state, currentTaskId})
{
    setObjectName("gnssProcessingSettings");
    setWindowTitle("基线处理设置");
    for (const QString& id : selectedIds)
        if (state.findTask(id))
            m->selectedIds << id;
    m->selectedIds.removeDuplicates();

    m->scope->addItems({QString("全部（%1 条）").arg(state.project().tasks.size()),
                        QString("选中（%1 条）").arg(m->selectedIds.size()),
                        currentTaskId.isEmpty() ? "当前（无）" : "当前：" + currentTaskId});
    m->scope->setCurrentIndex(int(scope));
    QPushButton* defaults = m->buttons->button(QDialogButtonBox::RestoreDefaults);
    defaults->setText("恢复默认");
    m->buttons->button(QDialogButtonBox::Save)->setText("保存");
    m->buttons->button(QDialogButtonBox::Cancel)->setText("取消");
    setLayout(Column({"作用范围", m->scope, Note("保存后需重新处理所选基线。"),
                      Grow(m->buildTabs()), m->buttons}));
    resize(650, 650);
    m->loadScope();

    connect(m->scope, &QComboBox::currentIndexChanged, this, [this] { m->loadScope(); });
    connect(defaults, &QPushButton::clicked, this, [this] { m->show({}); });
    connect(m->buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(m->buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

GnssProcessingSettingsDialog::~GnssProcessingSettingsDialog() = default;

void GnssProcessingSettingsDialog::accept()
{
    ProcessingSettings settings;
    std::string error;
    if (!JqShared::Attempt(&error, [&] { settings = m->edited(); })) {
        AcceptedOrWarn(this, "处理时段", error);
        return;
    }
    error = m->state.controller().SaveProcessingSettings(ToUtf8List(m->targetIds()), settings,
                                                         m->isForAll());
    if (AcceptedOrWarn(this, "基线设置", error))
        QDialog::accept();
}

bool ShowProcessingSettingsDialog(QWidget* parent, GnssStateController& state,
                                  const QString& currentTaskId, const QStringList& selectedIds,
                                  SettingsScope scope)
{
    if (!currentTaskId.isEmpty() && !state.findTask(currentTaskId))
        return false;
    return GnssProcessingSettingsDialog(parent, state, currentTaskId, selectedIds, scope).exec() ==
           QDialog::Accepted;
}

} // namespace DuVazuVa
