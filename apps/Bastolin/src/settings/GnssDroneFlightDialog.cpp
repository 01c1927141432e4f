#include "settings/GnssDroneFlightDialog.h"

#include "FindRecord.h"
#include "app/LastDirectory.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "gnss/ObservedNetwork.h"
#include "tables/GnssDataTable.h"
#include "tables/GnssTexts.h"
#include "window/DialogWidgets.h"
#include "window/GnssStateController.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QDir>
#include <QLabel>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

enum { MrkFile, Task, Folder, PhotoCount, Status };

// What leaves room for the longest status; the tool tips have the whole texts.
constexpr int FolderTextWidth = 170;
constexpr int TaskTextLength = 30;

/// With its file where the base has several for one rover file, such as one an hour.
std::string BaseOf(const BaselineTask& task, const Project& project)
{
    const auto isLikeIt = [&](const BaselineTask& other) {
        return other.recordIndex == 0 && other.toFile == task.toFile && other.from == task.from;
    };
    const auto* file = JqShared::FindRecord(project.files, &ObservationFile::id, task.fromFile);
    return file && std::ranges::count_if(project.tasks, isLikeIt) > 1
               ? task.from + " (" + file->name + ")"
               : task.from;
}

/// The trajectory tasks: text and id.
QList<std::pair<QString, QString>> ListTrajectoryTasks(const Project& project)
{
    const JqAlgorithm::Gnss::NameIndex files(project.files, &ObservationFile::id);
    QList<std::pair<QString, QString>> listed;
    for (const BaselineTask& task : project.tasks) {
        const ObservationFile* rover = task.recordIndex == 0 ? files.Find(task.toFile) : nullptr;
        if (rover && rover->mode == ObservationMode::Kinematic)
            listed.emplaceBack(
                ToQString(rover->name + " / " + BaseOf(task, project) + " / " + task.state),
                ToQString(task.id));
    }
    return listed;
}

} // namespace

GnssDroneFlightDialog::GnssDroneFlightDialog(GnssStateController& state, QWidget* parent)
    : QDialog(parent), m_state(state),
      m_table(MakeDataTable("gnssDroneFlightTable",
                            {"MRK 架次", "轨迹任务 / 基站", "照片目录", "照片数", "状态"}))
{
    setWindowTitle("无人机架次与轨迹关联");
    resize(1180, 520);
    m_table->setEmptyText("尚无架次，请点击“批量导入 MRK”");
    auto* buttons = MakeCloseBox(this);
    const QPushButton* import = AddActionButton(buttons, "批量导入 MRK");
    m_rematch = AddActionButton(buttons, "重新自动匹配");
    m_remove = AddActionButton(buttons, "移除选中架次");
    setLayout(Column({
        MakeTextLabel(
            "按源文件关联和曝光时间自动匹配；多个候选请指定轨迹任务。照片坐标使用当前工程坐标系统。"),
        Grow(m_table),
        buttons,
    }));
    connect(import, &QPushButton::clicked, this, &GnssDroneFlightDialog::importFiles);
    connect(m_rematch, &QPushButton::clicked, this, &GnssDroneFlightDialog::rematch);
    connect(m_remove, &QPushButton::clicked, this, &GnssDroneFlightDialog::removeCurrent);
    connect(m_table, &QTableWidget::itemSelectionChanged, this,
            [this] { m_remove->setEnabled(m_table->selectionModel()->hasSelection()); });
    fill();
}

void GnssDroneFlightDialog::fill()
{
    const auto& flights = m_state.project().droneFlights;
    const auto tasks = ListTrajectoryTasks(m_state.project());
    const TableFill filling(m_table, flights.size());
    for (int index = 0; const DroneFlight& flight : flights) {
        const QString path = ToQString(flight.mrkPath);
        m_table->setRow(index, {QFileInfo(path).fileName(),
                                {},
                                {},
                                QString::number(flight.photos.size()),
                                ToQString(m_state.controller().FlightStatusText(flight))});
        m_table->cell(index, MrkFile)->setToolTip(path);
        m_table->setCellWidget(index, Task, makeTaskChoice(index, tasks));
        m_table->setCellWidget(index, Folder, makeFolderButton(index));
        ++index;
    }
    m_rematch->setEnabled(!flights.empty());
    m_remove->setEnabled(false); // a new table has nothing selected
}

QWidget* GnssDroneFlightDialog::makeTaskChoice(int flight,
                                               const QList<std::pair<QString, QString>>& tasks)
{
    auto* choice = new QComboBox;
    choice->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    choice->setMinimumContentsLength(TaskTextLength);
    choice->addItem("自动匹配", QString());
    for (const auto& [text, id] : tasks)
        choice->addItem(text, id);
    const QString taskId = ToQString(m_state.project().droneFlights[flight].taskId);
    choice->setCurrentIndex(std::max(0, choice->findData(taskId)));
    choice->setToolTip(choice->currentText());
    connect(choice, &QComboBox::currentIndexChanged, this, [this, flight, choice] {
        const std::string folder = m_state.project().droneFlights.at(flight).photoDirectory;
        finishEdit(m_state.controller().SetFlightTrajectory(
            flight, ToUtf8StdString(choice->currentData().toString()), folder));
    });
    return choice;
}

QWidget* GnssDroneFlightDialog::makeFolderButton(int flight)
{
    const QString folder =
        QDir::toNativeSeparators(ToQString(m_state.project().droneFlights[flight].photoDirectory));
    auto* button = MakeActionButton(
        fontMetrics().elidedText(folder, Qt::ElideLeft, FolderTextWidth).replace("&", "&&"));
    button->setToolTip(folder);
    connect(button, &QPushButton::clicked, this, [this, flight] { chooseFolderOf(flight); });
    return button;
}

void GnssDroneFlightDialog::importFiles()
{
    const QStringList paths =
        ChooseOpenFiles(this, {"批量导入 MRK",
                               "曝光记录 (*.mrk *.MRK)",
                               {},
                               JqShared::LastDirectory("GnssDroneRover", m_state.projectPath())});
    if (!paths.isEmpty())
        finishEdit(m_state.controller().ImportDroneFlight(ToUtf8List(paths)));
}

void GnssDroneFlightDialog::rematch()
{
    std::vector<std::string> paths;
    for (const DroneFlight& flight : m_state.project().droneFlights)
        paths.push_back(flight.mrkPath);
    finishEdit(m_state.controller().ImportDroneFlight(paths));
}

void GnssDroneFlightDialog::removeCurrent()
{
    const int flight = m_table->currentRow();
    const auto& stored = m_state.project().droneFlights.at(flight);
    if (AskToProceed(this, "移除架次",
                     QString("从工程中移除架次 %1 及其 %2 张照片的位置吗？\n磁盘上的文件不变。")
                         .arg(QDir::toNativeSeparators(ToQString(stored.mrkPath)))
                         .arg(stored.photos.size()),
                     "移除"))
        finishEdit(m_state.controller().RemoveDroneFlight(flight));
}

void GnssDroneFlightDialog::chooseFolderOf(int flight)
{
    const auto& stored = m_state.project().droneFlights.at(flight);
    const std::string taskId = stored.taskId;
    const QString folder =
        ChooseFolder(this, {.title = "选择照片目录", .fallback = ToQString(stored.photoDirectory)});
    if (!folder.isEmpty())
        finishEdit(
            m_state.controller().SetFlightTrajectory(flight, taskId, ToUtf8StdString(folder)));
}

void GnssDroneFlightDialog::finishEdit(const std::string& error)
{
    m_state.finishEdit(error);
    // Later, because the sender is among the widgets that are replaced. After an error too, which
    // puts a refused choice back.
    QTimer::singleShot(0, this, &GnssDroneFlightDialog::fill);
}

} // namespace DuVazuVa
