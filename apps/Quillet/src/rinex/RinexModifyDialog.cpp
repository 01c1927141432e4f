#include "rinex/RinexModifyDialog.h"

#include "app/LastDirectory.h"
#include "app/SuiteApplication.h"
#include "app/UpdateCheck.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "forms/LogPane.h"
#include "forms/PathDrop.h"
#include "forms/Questions.h"
#include "rinex/FileCountJob.h"
#include "rinex/PositionPlan.h"
#include "rinex/RinexHeaderText.h"
#include "rinex/RinexModifyService.h"
#include "rinex/RinexTables.h"
#include "text/Utf8.h"

#include <QCheckBox>
#include <QDateTime>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QRadioButton>

namespace Quillet {
namespace {

using namespace JqDomain;
using namespace RoVuzizUi;
using JqService::NamedObservation;
using JqService::RinexModifyService;

constexpr const char* OutputKey = "Quillet.OutputDirectory";
constexpr const char* ModifyTitle = "修改Rinex文件坐标";
constexpr const char* DistributeTitle = "Dji激光雷达PPK基站数据";

bool IsWithin(const QString& path, const QString& folder)
{
    return (QDir::cleanPath(path) + '/').startsWith(QDir::cleanPath(folder) + '/');
}

/// Those files that an earlier run has made of the others. They lie in the output folder, or in one
/// that was proposed beside the originals.
std::size_t RemoveCopies(std::vector<std::string>& paths, const QString& output)
{
    const QString proposed = QString("/%1/").arg(JqIO::CorrectedCopiesFolder);
    const auto isOutput = [&](const QString& path) {
        return IsWithin(path, output) || path.contains(proposed);
    };
    QMultiHash<QString, QString> originals; // by name
    for (const std::string& path : paths)
        if (const QFileInfo file(ToQString(path)); !isOutput(file.filePath()))
            originals.insert(file.fileName(), file.filePath());
    return std::erase_if(paths, [&](const std::string& path) {
        const QFileInfo file(ToQString(path));
        const QString beside = file.filePath().section(proposed, 0, 0);
        return isOutput(file.filePath()) &&
               std::ranges::any_of(originals.values(file.fileName()), [&](const QString& original) {
                   return IsWithin(file.filePath(), output) || IsWithin(original, beside);
               });
    });
}

QString LinesForBox(const std::vector<std::string>& lines)
{
    QStringList texts;
    for (const std::string& line : lines)
        texts << ToQString(line);
    return ListForBox(texts);
}

} // namespace

struct RinexModifyDialog::Impl {
    explicit Impl(QWidget* window) : run(window) {}

    QPushButton* openPoints = new QPushButton("打开控制点文件");
    QLineEdit* pointsPath = new QLineEdit;
    ControlPointTable* points = new ControlPointTable;
    QDateTime pointsModified; // the file, when it was read
    QString heightPlaceFor;   // the control point file with which it was used since it was chosen
    QPushButton* modify = new QPushButton("修改观测基站坐标");
    QRadioButton* atMark = new QRadioButton("高程在控制点上");
    QRadioButton* atPhaseCentre = new QRadioButton("高程在接收机相位中心");
    QPushButton* distribute = new QPushButton("分发基站到激光雷达观测目录");
    QCheckBox* renameRelated = new QCheckBox("修改不同名雷达数据文件名");
    QPushButton* importFolder = new QPushButton("导入文件夹");
    QPushButton* addFiles = new QPushButton("添加文件");
    QPushButton* removeRow = new QPushButton("删除行");
    QPushButton* clearRows = new QPushButton("清空");
    QPushButton* chooseOutput = new QPushButton("设置输出文件夹");
    QLineEdit* output = new QLineEdit;
    QString proposedOutput; // not set by the user
    ObservationTable* observations = new ObservationTable;
    LogPane* log = new LogPane;
    QPushButton* clearLog = new QPushButton("清空日志");
    FileCountJob run;

    QString outputFolder() const { return output->text().trimmed(); }

    /// The one that is set, else one beside the observations. That one serves until the table is
    /// cleared: the next files may be another site's.
    QString outputFolderFor(const QDir& folder) const
    {
        const bool isSpent = observations->rowCount() == 0 && outputFolder() == proposedOutput;
        return outputFolder().isEmpty() || isSpent ? folder.filePath(JqIO::CorrectedCopiesFolder)
                                                   : outputFolder();
    }

    void showOutputFolder(const QString& folder)
    {
        if (folder != outputFolder())
            proposedOutput = folder;
        output->setText(folder);
    }

    void appendLog(const QString& text) { log->appendLog(text.simplified()); }

    void appendLog(const std::vector<std::string>& lines)
    {
        for (const std::string& line : lines)
            appendLog(ToQString(line));
    }

    QGroupBox* makeCommandBox();
    NamedObservation observation(int line) const;
};

QGroupBox* RinexModifyDialog::Impl::makeCommandBox()
{
    modify->setStyleSheet("font-size: 12pt;");
    modify->setMinimumHeight(48);
    atMark->setChecked(true);
    renameRelated->setChecked(true);
    auto* note = new QLabel("注：选中要分发点的行。再点击分发，选择同一测站的总目录即可！");
    note->setStyleSheet("font-weight: 700;");
    note->setWordWrap(true);
    note->setMaximumWidth(207);
    note->setMinimumHeight(note->heightForWidth(207)); // the boxes around it don't ask
    return Group(
        {}, Column({
                modify,
                Group("高程位置", Column({atMark, atPhaseCentre, distribute, renameRelated, note})),
                Stretch(),
            }));
}

NamedObservation RinexModifyDialog::Impl::observation(int line) const
{
    return {observations->original(line), observations->markerName(line).toStdString(),
            observations->antennaHeight(line)};
}

RinexModifyDialog::RinexModifyDialog(QWidget* parent)
    : QDialog(parent), m(std::make_unique<Impl>(this))
{
    setWindowTitle("修改Rinex文件站点坐标及分发");
    buildUi();
    connectSignals();
    PlaceOnScreen(*this, {1400, 1000}, minimumSizeHint());
    m->appendLog("程序启动成功");
    updateActionStates();
}

RinexModifyDialog::~RinexModifyDialog()
{
    // The table outlives `m`, and signals while it dies.
    m->observations->disconnect(this);
    m->observations->model()->disconnect(this);
}

void RinexModifyDialog::reject()
{
    if (MayDiscard(this, "关闭",
                   {m->observations->hasCorrections() ? "改过的点号或仪器高" : QString()}))
        QDialog::reject();
}

void RinexModifyDialog::buildUi()
{
    m->pointsPath->setReadOnly(true);
    // On a low screen the log gives way to the files.
    m->log->setMinimumHeight(40);
    m->log->setMaximumHeight(100);
    m->observations->setMinimumHeight(130);
    m->log->setStyleSheet(
        "QPlainTextEdit { background-color: #1e1e1e; color: #d4d4d4; font: 9pt Consolas, monospace; }");
    auto* pointBox = Group(
        {}, Column({Row({m->openPoints, "控制点文件路径：", Grow(m->pointsPath)}), m->points}));
    auto* fileBox =
        Group("Rinex基站观测文件", Column({
                                       Row({m->importFolder, m->addFiles, m->removeRow,
                                            m->clearRows, m->chooseOutput, Grow(m->output)}),
                                       m->observations,
                                   }));
    setLayout(Padded(Column({
                         Grow(Row({Grow(pointBox), m->makeCommandBox()}), 2),
                         Grow(fileBox, 3),
                         Group("日志输出", m->log),
                         Row({m->clearLog, Stretch(), MakeCheckUpdateButton()}),
                     }),
                     10, 6));
    for (QPushButton* button : findChildren<QPushButton*>())
        button->setAutoDefault(false); // Enter ends the edit of a cell and nothing else
}

void RinexModifyDialog::connectSignals()
{
    using Self = RinexModifyDialog;
    connect(m->openPoints, &QPushButton::clicked, this, &Self::browseControlPointFile);
    connect(m->importFolder, &QPushButton::clicked, this, &Self::importObservationFolder);
    connect(m->addFiles, &QPushButton::clicked, this, &Self::addObservationFiles);
    connect(m->removeRow, &QPushButton::clicked, m->observations,
            &ObservationTable::removeCurrentObservation);
    connect(m->clearRows, &QPushButton::clicked, m->observations,
            &ObservationTable::clearObservations);
    connect(m->chooseOutput, &QPushButton::clicked, this, &Self::chooseOutputDirectory);
    connect(m->modify, &QPushButton::clicked, this, &Self::modifySelectedObservations);
    connect(m->distribute, &QPushButton::clicked, this, &Self::distributeCurrentObservation);
    connect(m->clearLog, &QPushButton::clicked, this, [this] {
        m->log->clear();
        m->appendLog("日志已清空");
    });
    connect(m->observations, &QWidget::customContextMenuRequested, this,
            &Self::showObservationContextMenu);
    connect(m->observations, &QTableWidget::currentCellChanged, this, [this](int line) {
        if (line >= 0)
            m->points->showPoint(m->observations->markerName(line));
        updateActionStates();
    });
    connect(m->observations->model(), &QAbstractItemModel::rowsRemoved, this,
            &Self::updateActionStates);
    connect(m->output, &QLineEdit::textChanged, this, &Self::updateActionStates);
    for (QWidget* widget : std::initializer_list<QWidget*>{m->pointsPath, m->points})
        TakePaths(widget, [this](const QStringList& paths) { readControlPoints(paths.front()); });
    connect(m->atPhaseCentre, &QRadioButton::toggled, this, [this] { m->heightPlaceFor.clear(); });
    TakePaths(m->output, [this](const QStringList& paths) { m->output->setText(paths.front()); });
    TakePaths(m->observations, [this](const QStringList& paths) {
        QStringList files;
        for (const QString& path : paths)
            QFileInfo(path).isDir() ? importFolder(path) : files.append(path);
        if (!files.isEmpty())
            addFiles(files);
    });
    connect(&m->run.job(), &JqShared::BackgroundJob::runningChanged, this,
            &Self::updateActionStates);
}

void RinexModifyDialog::updateActionStates()
{
    const bool idle = !m->run.job().isRunning();
    const bool hasRows = idle && m->observations->rowCount() > 0;
    for (QWidget* widget : QList<QWidget*>{m->openPoints, m->importFolder, m->addFiles,
                                           m->chooseOutput, m->observations, m->renameRelated})
        widget->setEnabled(idle);
    m->clearRows->setEnabled(hasRows);
    m->removeRow->setEnabled(hasRows && m->observations->currentRow() >= 0);
    m->distribute->setEnabled(m->removeRow->isEnabled());
    m->modify->setEnabled(hasRows && m->points->rowCount() > 0 && !m->outputFolder().isEmpty());
}

void RinexModifyDialog::showObservationContextMenu(const QPoint& position)
{
    QMenu menu(this);
    menu.addAction("删除行", m->observations, &ObservationTable::removeCurrentObservation);
    menu.addAction("清空表格", m->observations, &ObservationTable::clearObservations);
    menu.addSeparator();
    menu.addAction("添加文件", this, &RinexModifyDialog::addObservationFiles);
    menu.addAction("导入文件夹", this, &RinexModifyDialog::importObservationFolder);
    menu.exec(m->observations->viewport()->mapToGlobal(position));
}

void RinexModifyDialog::browseControlPointFile()
{
    const QString path =
        ChooseOpenFile(this, {"选择控制点文件", "控制点文件 (*.xlsx *.csv *.txt);;所有文件 (*.*)",
                              "Quillet.ControlPointFile"});
    if (!path.isEmpty())
        readControlPoints(path);
}

bool RinexModifyDialog::readControlPoints(const QString& path)
{
    const QDateTime modified = QFileInfo(path).lastModified();
    m->appendLog("开始读取控制点文件：" + path);
    const auto result = RinexModifyService::ReadControlPoints(path.toStdString());
    if (!result.success) {
        m->appendLog("控制点文件读取失败：" + ToQString(result.message));
        QMessageBox::warning(this, "控制点文件导入", ToQString(result.message));
        return false;
    }
    m->points->setPoints(result.points);
    m->pointsPath->setText(path);
    m->pointsModified = modified;
    m->appendLog(ToQString(result.message));
    m->appendLog(result.messages);
    updateActionStates();
    return true;
}

/// The points are corrected in their file: whoever has saved it expects the new values.
bool RinexModifyDialog::followControlPointFile()
{
    const QFileInfo file(m->pointsPath->text());
    return !file.isFile() || file.lastModified() == m->pointsModified ||
           readControlPoints(file.filePath());
}

/// The next site's heights may be those of the marks again.
bool RinexModifyDialog::confirmHeightPlace()
{
    const QString points = m->pointsPath->text();
    if (m->atPhaseCentre->isChecked() && !m->heightPlaceFor.isEmpty() &&
        m->heightPlaceFor != points &&
        !Confirm(
            this, ModifyTitle,
            QString("“高程在接收机相位中心”仍然选中：写入时会在 %1 的大地高上加仪器高。继续吗？")
                .arg(QFileInfo(points).fileName())))
        return false;
    m->heightPlaceFor = points;
    return true;
}

void RinexModifyDialog::importObservationFolder()
{
    const QString folder = ChooseFolder(
        this, {.title = "选择一个Rinex文件目录", .key = "Quillet.ObservationDirectory"});
    if (!folder.isEmpty())
        importFolder(folder);
}

void RinexModifyDialog::importFolder(const QString& folder)
{
    auto paths = RinexModifyService::FindObservationFiles(folder.toStdString());
    const QString output = m->outputFolderFor(folder);
    if (const auto copies = RemoveCopies(paths, output))
        m->appendLog(QString("输出文件夹中的 %1 个同名副本没有导入").arg(copies));
    if (paths.empty()) {
        m->appendLog("所选目录中未找到 RINEX 观测文件");
        QMessageBox::information(this, "Rinex文件导入", "所选目录中未找到 RINEX 观测文件。");
        return;
    }
    m->showOutputFolder(output);
    loadObservationPaths(paths);
}

void RinexModifyDialog::addObservationFiles()
{
    const QStringList chosen = ChooseOpenFiles(
        this, {"选择Rinex标准格式GNSS观测文件", "Rinex文件 (*.obs *.*o *.rnx);;所有文件 (*.*)",
               "Quillet.ObservationFiles"});
    if (!chosen.isEmpty())
        addFiles(chosen);
}

void RinexModifyDialog::addFiles(const QStringList& files)
{
    m->showOutputFolder(m->outputFolderFor(QFileInfo(files.first()).dir()));
    std::vector<std::string> paths;
    for (const QString& path : files)
        paths.push_back(path.toStdString());
    loadObservationPaths(paths);
}

void RinexModifyDialog::chooseOutputDirectory()
{
    const QString folder = ChooseFolder(
        this, {.title = "选择一个Rinex输出目录", .key = OutputKey, .fallback = m->outputFolder()});
    if (!folder.isEmpty())
        m->output->setText(folder);
}

void RinexModifyDialog::loadObservationPaths(const std::vector<std::string>& paths)
{
    m->appendLog(QString("开始读取 %1 个 RINEX 观测文件").arg(paths.size()));
    const auto result = RinexModifyService::ReadObservations(paths);
    m->appendLog((result.success ? "" : "RINEX 文件读取失败：") + ToQString(result.message));
    m->appendLog(result.messages);
    if (!result.success) {
        QMessageBox::warning(this, "Rinex文件导入", ToQString(result.message));
        return;
    }
    m->observations->appendObservations(result.observations);
    updateActionStates();
}

void RinexModifyDialog::modifySelectedObservations()
{
    JqShared::RememberLastDirectory(m->outputFolder(), OutputKey);
    if (!followControlPointFile() || !confirmHeightPlace())
        return;
    std::vector<NamedObservation> observations;
    for (int line = 0; line < m->observations->rowCount(); ++line)
        if (m->observations->isChecked(line))
            observations.push_back(m->observation(line));
    const auto plan =
        JqService::PlanPositions(m->points->points(), observations, m->atPhaseCentre->isChecked());
    m->appendLog(plan.leftOut);
    if (plan.items.empty()) {
        QMessageBox::warning(this, ModifyTitle,
                             plan.lacksPoints
                                 ? "没有勾选且能够匹配同名控制点的 RINEX 文件。"
                                 : "勾选的文件都没有修改：\n" + LinesForBox(plan.leftOut));
        return;
    }
    if (!plan.doubts.empty() && !Confirm(this, ModifyTitle,
                                         "请核对点号，以及控制点的经纬度和角度写法：\n" +
                                             LinesForBox(plan.doubts) + "\n\n仍要写入这些坐标吗？"))
        return;
    const auto counting = [](int done, int total) {
        return QString("Rinex文件修改中（%1/%2）...").arg(done + 1).arg(total);
    };
    m->run.start(
        {"修改进度", "Rinex文件修改中...", counting},
        [request = PositionUpdateRequest{m->outputFolder().toStdString(), plan.items}](
            const auto& progress, const auto& canceled) {
            return RinexModifyService::ModifyPositions(request, progress, canceled);
        },
        [this, leftOut = int(plan.leftOut.size())](const PositionUpdateResult& result) {
            onModificationFinished(result, leftOut);
        });
}

void RinexModifyDialog::onModificationFinished(const PositionUpdateResult& result, int leftOut)
{
    if (result.canceled)
        m->appendLog("用户取消了后续 RINEX 文件修改");
    m->appendLog(result.messages);
    m->appendLog(QString("RINEX 文件修改完成：成功 %1 个，失败 %2 个")
                     .arg(result.modifiedCount)
                     .arg(result.failedCount));
    bool hasCorrections = false;
    for (const RinexCopy& copy : result.copies)
        for (const auto& file : RinexModifyService::ReadObservations({copy.path}).observations)
            hasCorrections |= m->observations->showCopy(copy.sourcePath, file);
    QString summary = QString("Rinex文件坐标修改完成！成功 %1 个，失败 %2 个。")
                          .arg(result.modifiedCount)
                          .arg(result.failedCount);
    summary += "\n输出文件夹：" + m->outputFolder();
    if (leftOut > 0)
        summary += QString("\n另有 %1 个勾选的文件没有修改，原因见日志。").arg(leftOut);
    if (hasCorrections)
        summary += "\n更正的点号和仪器高只用于计算坐标，没有写入文件头。";
    QMessageBox::information(this, ModifyTitle, summary);
}

/// Flights are computed from the position in the header.
bool RinexModifyDialog::mayDistribute(int line)
{
    if (!followControlPointFile())
        return false;
    NamedObservation observation = m->observation(line);
    const auto current = RinexModifyService::ReadObservations({m->observations->path(line)});
    if (current.observations.empty())
        return true;
    observation.file = current.observations.front();
    const auto objection = JqService::DescribeOtherPosition(m->points->points(), observation,
                                                            m->atPhaseCentre->isChecked());
    return objection.empty() ||
           Confirm(this, DistributeTitle, ToQString(objection) + "\n仍要分发这个文件吗？");
}

void RinexModifyDialog::distributeCurrentObservation()
{
    if (!mayDistribute(m->observations->currentRow()))
        return;
    const QString folder =
        ChooseFolder(this, {.title = "选择同一测站的L2观测目录", .key = "Quillet.L2Directory"});
    if (folder.isEmpty())
        return;
    distribute({m->observations->path(m->observations->currentRow()), folder.toStdString(),
                m->renameRelated->isChecked()});
}

void RinexModifyDialog::distribute(const BaseStationDistributionRequest& request)
{
    m->appendLog("开始扫描并分发基站数据");
    const auto counting = [](int done, int total) {
        return QString("正在分发 %1/%2 个 L2 目录……").arg(done).arg(total);
    };
    m->run.start(
        {"分发基站数据", "正在扫描 L2 目录……", counting},
        [request](const auto& progress, const auto& canceled) {
            return RinexModifyService::DistributeBaseStation(request, progress, canceled);
        },
        [this, request](const BaseStationDistributionResult& result) {
            onDistributionFinished(request, result);
        });
}

void RinexModifyDialog::onDistributionFinished(BaseStationDistributionRequest request,
                                               const BaseStationDistributionResult& result)
{
    const QString message = ToQString(result.message);
    m->appendLog(message);
    m->appendLog(result.messages);
    const QString kept = result.otherTimes.empty()
                             ? QString()
                             : "这些架次旁边已有另一时段的基站文件，没有替换：\n" +
                                   LinesForBox(result.otherTimes) + "\n\n";
    // Beside flights that the file serves, the others are those of other days.
    if (!result.canceled && result.distributedCount == 0 && !kept.isEmpty() &&
        Confirm(this, DistributeTitle, kept + "要换成这个文件吗？")) {
        request.replaceOtherTimes = true;
        return distribute(request);
    }
    QString done = QString("基站数据分发完成！共分发到 %1 个目录。").arg(result.distributedCount);
    if (!kept.isEmpty())
        done += "\n\n" + kept + "如需替换，请只选择这些架次的目录。";
    if (result.canceled)
        QMessageBox::information(this, DistributeTitle, message);
    else if (result.distributedCount < 1)
        QMessageBox::warning(this, DistributeTitle, message);
    else if (!result.success)
        QMessageBox::warning(
            this, DistributeTitle,
            done + QString("\n有 %1 个文件未能处理，详见日志。").arg(result.messages.size()));
    else
        QMessageBox::information(this, DistributeTitle, done);
}

} // namespace Quillet
