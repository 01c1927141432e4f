#include "gnss/exports/ResultExports.h"

#include "ErrorText.h"
#include "files/CsvFields.h"
#include "files/TextFile.h"
#include "gnss/NetworkTextFields.h"
#include "gnss/conversion/ProjectionPlanes.h"
#include "gnss/exports/PlaneResultTable.h"
#include "gnss/exports/ResultFiles.h"
#include "gnss/store/ProjectDocument.h"
#include "tables/TableFileWriter.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QJsonDocument>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;
using JqShared::ErrorTextOf;

namespace {

std::string Quoted(const std::string& text)
{
    return QuoteCsvField(ToQString(text)).toStdString();
}

std::string Number(double value, bool present = true)
{
    return present ? JqShared::FormatFullNumber(value) : "";
}

std::string YesNo(bool value, bool present = true)
{
    return !present ? "" : value ? "是" : "否";
}

void AppendLine(std::string& text, std::initializer_list<std::string> fields)
{
    for (const std::string& field : fields)
        text.append(field).push_back(',');
    text.back() = '\n';
}

std::string ComparisonCsv(const ResultComparison& comparison)
{
    std::string text = std::string(Utf8Mark) + "对比类型（左项-右项）,点号";
    for (const std::string label : {"左项", "右项", "差值"}) {
        for (const char axis : {'X', 'Y', comparison.twoDimensional ? 'H' : 'Z'})
            text += ',' + label + axis + " (m)";
    }
    text += ",dE (m),dN (m),dU (m),水平参与,高程参与\n";
    for (const ComparisonRow& row : comparison.rows) {
        AppendLine(
            text,
            {Quoted(comparison.name), Quoted(row.name), Number(row.left[0]), Number(row.left[1]),
             Number(row.left[2], row.heightComparable), Number(row.right[0]), Number(row.right[1]),
             Number(row.right[2], row.hasRightHeight), Number(row.difference[0]),
             Number(row.difference[1]), Number(row.difference[2], row.heightComparable),
             Number(row.local[0], row.localValid), Number(row.local[1], row.localValid),
             Number(row.local[2], row.localValid), YesNo(row.controlHorizontal, row.rightIsControl),
             YesNo(row.controlVertical, row.rightIsControl)});
    }
    return text;
}

void AppendParameters(std::string& text, const ParameterConversionResult& check)
{
    const JqDomain::PlaneFitParameters& fit = check.settings.forward;
    text += "参数,值\n";
    AppendNameValueLine(text, "中央子午线 (°)", check.settings.centralMeridian);
    AppendNameValueLine(text, "北向平移 (m)", fit.CX);
    AppendNameValueLine(text, "东向平移 (m)", fit.CY);
    AppendNameValueLine(text, "旋转 (rad)", fit.Ra);
    AppendNameValueLine(text, "尺度", fit.Km);
    if (!check.heightFitted)
        return;
    AppendNameValueLine(text, "高程模型", fit.Type);
    char name = 'a';
    for (const double coefficient : {fit.a, fit.b, fit.c, fit.d, fit.e, fit.f})
        AppendNameValueLine(text, {name++}, coefficient);
}

std::string ParameterConversionCsv(const FreeNetworkConversionResult& result)
{
    std::string text = Utf8Mark + Quoted(result.message) + '\n';
    AppendParameters(text, result.check);
    text += "点号,北坐标 X (m),东坐标 Y (m),正常高 H (m),原大地高 h (m)\n";
    for (const ConvertedPointRow& row : result.rows) {
        AppendLine(text, {Quoted(row.id), Number(row.target[0]), Number(row.target[1]),
                          Number(row.target[2], row.heightFitted), Number(row.geodetic[2])});
    }
    text += "共同点,dX (m),dY (m),dH (m)\n";
    for (const CommonPointResidual& row : result.check.residuals) {
        AppendLine(text, {Quoted(row.id), Number(row.dx, row.hasPlane),
                          Number(row.dy, row.hasPlane), Number(row.dh, row.hasHeight)});
    }
    return text;
}

std::string PlanePointsCsv(const Project& project, const ProjectionPlaneResult& result)
{
    const bool converted = JqAlgorithm::Gnss::HaveTargetHeights(project, result.settings);
    std::string text = "段号,点号,X(m),Y(m),";
    text += converted ? "高程(m)" : "高程 H（大地高）(m)";
    text += ",B(十进制度),L(十进制度),源大地高h(m),"
            "椭球变形(cm/km),高程变形(cm/km),总变形(cm/km),衔接起算点\n";
    for (const ProjectionPointRow& row : result.rows) {
        AppendLine(text, {std::to_string(row.planeNumber), Quoted(row.id), Number(row.plane[0]),
                          Number(row.plane[1]), Number(row.plane[2]), Number(row.geodetic[0]),
                          Number(row.geodetic[1]), Number(row.geodetic[2]),
                          Number(row.deformation.ellipsoidTerm), Number(row.deformation.heightTerm),
                          Number(row.deformation.total), YesNo(row.boundary)});
    }
    return text;
}

std::string PlanesCsv(const ProjectionPlaneResult& result)
{
    std::string text = "段号,起点,终点,L0(十进制度),H0(m),起算点,定向点,引用段,旋转(弧度),比例,"
                       "最大绝对总变形(cm/km)\n";
    for (std::size_t i = 0; i < result.settings.planes.size(); ++i) {
        const ProjectionPlaneSegment& plane = result.settings.planes[i];
        const bool tied = i > 0 || result.settings.externalOrigin;
        AppendLine(text,
                   {std::to_string(i + 1), Quoted(plane.firstPoint), Quoted(plane.lastPoint),
                    Number(plane.centralMeridian), Number(plane.projectionHeight),
                    Quoted(tied ? plane.basePoint : ""), Quoted(tied ? plane.directionPoint : ""),
                    std::to_string(plane.referencePlane), Number(result.rotation.at(i)), "1",
                    Number(result.maxDeformation.at(i))});
    }
    return text;
}

std::string PlanesHtml(const Project& project, const ProjectionPlaneResult& result)
{
    return "<!doctype html><html lang=\"zh-CN\"><meta charset=\"utf-8\">"
           "<title>一点一方向成果</title><style>"
           "body{font-family:Microsoft YaHei,sans-serif;margin:24px;color:#333}"
           "table{border-collapse:collapse;margin-bottom:24px}"
           "th,td{border:1px solid #ccc;padding:6px;white-space:nowrap}"
           "@media print{body{margin:0}table{font-size:8pt}th,td{padding:3px}th{white-space:normal}}"
           "</style><body>" +
           PlaneResultTable(project, result) + "</body></html>";
}

void WriteCsv(const std::string& path, const std::string& text)
{
    Require(SaveCsvText(ToQString(path), QByteArray::fromStdString(text)) == SaveOutcome::Saved,
            "无法写入：" + path);
}

} // namespace

std::string ExportComparisonCsv(const std::string& path, const ResultComparison& comparison)
{
    return ErrorTextOf([&] {
        Require(comparison.valid && !comparison.rows.empty(), "没有可导出的当前对比成果");
        WriteCsv(path, ComparisonCsv(comparison));
    });
}

std::string ExportParameterConversion(const std::string& path,
                                      const FreeNetworkConversionResult& result)
{
    return ErrorTextOf([&] {
        Require(result.valid && !result.canceled, "参数转换成果不可用");
        WriteCsv(path, ParameterConversionCsv(result));
    });
}

std::string ExportOnePointOneDirection(const std::string& folder, const Project& project,
                                       const ProjectionPlaneResult& result)
{
    return ErrorTextOf([&] {
        Require(result.valid && !result.canceled && result.onePointOneDirection,
                "请先计算有效的一点一方向成果");
        const std::string document =
            QJsonDocument::fromJson(ProjectToJson(project)).toJson().toStdString();
        WriteResultFiles(folder,
                         {{"一点一方向成果.csv", PlanePointsCsv(project, result)},
                          {"投影面参数.csv", PlanesCsv(result)},
                          {"一点一方向成果.html", PlanesHtml(project, result)},
                          {"原始工程.vezevo", document}},
                         FolderRule::MustBeEmpty);
    });
}

} // namespace JqIO::Gnss
