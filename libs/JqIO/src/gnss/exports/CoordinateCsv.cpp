#include "gnss/exports/CoordinateCsv.h"

#include "files/CsvFields.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/imports/NetworkImport.h"
#include "text/NumberText.h"
#include "text/TextColumns.h"
#include "text/Utf8.h"

#include <QJsonDocument>
#include <QJsonValue>

#include <optional>
#include <set>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

struct ExportedPoint {
    const CoordinateRow* row;
    const BaselineTask* ppkTask; // may be null
};

std::unordered_map<std::string_view, const BaselineTask*> LatestPpkTasks(const Project& project)
{
    std::unordered_map<std::string_view, const BaselineTask*> latest;
    for (const BaselineTask& task : project.tasks) {
        if (!HasCurrentResult(task) || !IsRecordPointSolution(task.result))
            continue;
        const BaselineTask*& held = latest[task.to];
        if (!held || task.endGps > held->endGps)
            held = &task;
    }
    return latest;
}

std::vector<ExportedPoint> SelectPoints(const Project& project,
                                        const std::vector<CoordinateRow>& rows, bool ppk)
{
    const auto tasks = LatestPpkTasks(project);
    std::vector<ExportedPoint> points;
    for (const CoordinateRow& row : rows) {
        if (!row.plane || row.source.find("待重算") != std::string::npos)
            continue;
        if (const auto task = tasks.find(row.name); task != tasks.end())
            points.push_back({&row, task->second});
        else if (row.adjusted && !ppk)
            points.push_back({&row, nullptr});
    }
    return points;
}

std::string TextField(const std::string& text)
{
    return EscapeCsvField(ToQString(text)).toStdString();
}

void AppendNumber(std::string& text, std::optional<double> value, int decimals = 4)
{
    text += ',';
    if (value)
        JqShared::AppendFixedNumber(text, *value, decimals);
}

std::optional<double> If(bool known, double value)
{
    return known ? std::optional(value) : std::nullopt;
}

const char* SolutionText(const std::string& status)
{
    const std::string upper = JqShared::AsciiUpper(status);
    if (upper == "FIXED")
        return "固定解";
    if (upper == "FLOAT")
        return "浮动解";
    return upper == "SINGLE" ? "单点解" : "其他解";
}

std::optional<double> PhaseCenterHeight(const ObservationOccupation& point)
{
    const auto snapshot = QJsonDocument::fromJson(QByteArray::fromStdString(point.antennaSnapshot));
    if (const QJsonValue height = snapshot[u"phaseCenterHeight"]; height.isDouble())
        return height.toDouble();
    return If(point.hasAntennaDelta && point.antennaHeightReference == PhaseCenterReference,
              point.antennaDelta[2]);
}

void AppendPpkFields(std::string& text, const BaselineTask& task, const ObservationFile* file)
{
    text.append(",").append(SolutionText(task.result.solutionStatus));
    if (!file || task.recordIndex < 1 || task.recordIndex > std::ssize(file->occupations)) {
        text += ",,,";
        return;
    }
    const ObservationOccupation& point = file->occupations[task.recordIndex - 1];
    AppendNumber(text, If(point.hasMeasuredHeight, point.measuredHeight));
    AppendNumber(text, PhaseCenterHeight(point));
    text += ',' + TextField(point.measurementMethod);
}

} // namespace

bool HasExportableCoordinates(const Project& project, const std::vector<CoordinateRow>& rows,
                              bool ppk)
{
    return !SelectPoints(project, rows, ppk).empty();
}

std::vector<std::string> FindLeftOutRecordPoints(const Project& project,
                                                 const std::vector<CoordinateRow>& rows, bool ppk)
{
    std::set<std::string_view> named;
    for (const ExportedPoint& point : SelectPoints(project, rows, ppk))
        named.insert(point.row->name);
    std::vector<std::string> leftOut;
    for (const BaselineTask& task : project.tasks) {
        if (task.recordIndex > 0 && task.processingEnabled && named.insert(task.to).second)
            leftOut.push_back(task.to);
    }
    return leftOut;
}

std::string BuildCoordinateCsv(const Project& project, const std::vector<CoordinateRow>& rows,
                               bool ppk)
{
    const auto points = SelectPoints(project, rows, ppk);
    if (points.empty())
        return {};
    const JqAlgorithm::Gnss::NameIndex files(project.files, &ObservationFile::id);
    std::string text = "点号,纬度B,经度L,大地高h,北坐标X,东坐标Y,";
    text += JqDomain::HasTargetConversion(project.projection) ? "高程H" : EllipsoidalHeightColumn;
    text += ppk ? ",解状态,量高,天线高,量取方式\n" : ",坐标来源\n";
    for (const auto& [row, task] : points) {
        text += TextField(row->name);
        for (const double angle : *row->position)
            AppendNumber(text, angle, 10);
        AppendNumber(text, row->height);
        for (const double coordinate : *row->plane)
            AppendNumber(text, coordinate);
        AppendNumber(text, row->targetHeight);
        if (ppk)
            AppendPpkFields(text, *task, files.Find(task->toFile));
        else
            text += ',' + TextField(row->source);
        text += '\n';
    }
    return text;
}

} // namespace JqIO::Gnss
