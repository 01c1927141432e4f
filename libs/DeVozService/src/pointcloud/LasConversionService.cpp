#include "pointcloud/LasConversionService.h"

#include "LasSpatialReference.h"
#include "MeridianPlan.h"
#include "PlaneDeclaration.h"
#include "SamePath.h"
#include "coordinates/T47PointChain.h"
#include "files/AtomicFile.h"
#include "files/WriteFailure.h"
#include "pointcloud/LasCloudTransformer.h"
#include "text/Utf8.h"

#include <QDir>
#include <QSet>

#include <filesystem>

namespace DeVozService {
namespace {

using namespace JqDomain;
using DeVozIO::LasCloudTransformer;

std::string FileName(const std::string& path)
{
    return std::filesystem::path(path).filename();
}

void RequirePlaneCloud(const Las::Header& header)
{
    constexpr double LongestStepInDegrees = 1e-5; // a metre: only a cloud in metres has longer ones
    if (header.layout.scale[0] > LongestStepInDegrees)
        return;
    constexpr int Pixels = 5000; // as a raster would have across such ground
    const auto& [west, south, lowest] = header.minimum;
    const auto& [east, north, highest] = header.maximum;
    DeVozIO::RequirePlaneCoordinates(
        {west, (east - west) / Pixels, 0, north, 0, (south - north) / Pixels}, Pixels, Pixels);
}

/// The run of one file, with what the summary needs to know of it.
class LasConversionTask {
public:
    LasConversionTask(const LasConversionRequest& request, const LasConversionListener& listener)
        : m_request(request), m_listener(listener)
    {
    }

    LasConversionResult Run(const JqShared::CancelCallback& canceled)
    {
        LasConversionResult result;
        std::string reason;
        try {
            ConvertFile(canceled);
            result.success = true;
        } catch (const JqShared::Canceled&) {
            result.canceled = true;
        } catch (const Las::Error& error) {
            reason = (m_writing ? "，写入失败 - " : "，读取失败 - ") + std::string(error.what());
        } catch (...) {
            reason = "，" + JqShared::CurrentErrorText();
        }
        const QString summary = result.success
                                    ? QString("转换完成，共 %1 个点").arg(m_total)
                                    : QString(result.canceled ? "已停止，已处理 %1 / %2 个点"
                                                              : "转换失败，已处理 %1 / %2 个点")
                                          .arg(m_processed)
                                          .arg(m_total);
        result.message = summary.toStdString() + reason;
        return result;
    }

private:
    void ConvertFile(const JqShared::CancelCallback& canceled)
    {
        JqShared::ThrowIfCanceled(canceled);
        Require(QFile::exists(ToQString(m_request.inputPath)),
                "输入文件不存在 - " + m_request.inputPath);
        Log("开始读取 " + FileName(m_request.inputPath));
        Phase("读取中…")(0);
        const JqAlgorithm::T47PointChain chain(m_request.parameters, m_request.source);
        const auto move = [&](auto east, auto north, auto height) {
            chain.TransformColumnsForward(east, north, height);
        };
        LasCloudTransformer cloud(m_request.inputPath, move, canceled);
        m_total = cloud.header().pointCount;
        RequirePlaneCloud(cloud.header());
        const std::string declared = Las::ReadSpatialReference(cloud.header()).Wkt();
        DeVozIO::RequireSourcePlane(declared, m_request.parameters, m_request.source);
        const std::string outputSystem =
            DeVozIO::DeclarationAfter(declared, m_request.parameters, m_request.source);
        LogPlan(declared, outputSystem);

        const auto survey = cloud.SurveyPoints(Phase("转换中…"));
        for (const std::uint64_t index : survey.firstFailed)
            Log("第 " + std::to_string(index + 1) + " 个点坐标转换失败");
        if (const auto& corner = cloud.header().minimum; survey.failedCount == m_total)
            Require(m_total == 0,
                    "所有点转换失败：" +
                        chain.TransformPointForward(corner[0], corner[1], corner[2]).message);
        Require(survey.failedCount == 0, std::to_string(survey.failedCount) + " 个点转换失败");
        Las::Header header = cloud.header();
        header.compressed = false;
        header.layout.offset = survey.offset;
        if (outputSystem != declared)
            Las::SetSpatialReference(header, Las::SpatialReference(outputSystem));
        Write(cloud, header);
    }

    void Write(LasCloudTransformer& cloud, const Las::Header& header)
    {
        Log("正在写入 " + FileName(m_request.outputPath));
        m_writing = true;
        JqIO::PendingFile output(ToQString(m_request.outputPath));
        Las::Writer writer(output.Path().toStdString(), header);
        JqIO::WriteTo(output.Path(), [&] {
            cloud.WritePoints(writer, header.layout.offset, Phase("写入中…"));
            writer.Close();
        });
        if (!output.Commit())
            throw Las::Error("无法保存 " + m_request.outputPath);
        Log("写入完成");
    }

    void LogPlan(const std::string& declared, const std::string& outputSystem) const
    {
        Log("共 " + std::to_string(m_total) + " 个点");
        Log(declared.empty() ? "源文件没有写明坐标系"
                             : "源坐标系 " + Las::SpatialReference(declared).Description());
        for (const std::string& line : MeridianPlanLines(m_request.parameters, m_request.source))
            Log(line);
        Log(HeightPlanLine(m_request.parameters));
        Log(outputSystem == declared ? "输出保留原LAS投影信息"
                                     : "输出投影信息改为 " + DeVozIO::SystemName(outputSystem));
    }

    void Log(const std::string& text) const
    {
        if (m_listener.logMessage)
            m_listener.logMessage("LAS转换：" + text);
    }

    LasCloudTransformer::PointsDone Phase(const char* name)
    {
        return [this, name](std::uint64_t count) {
            m_processed = count;
            if (m_listener.progressChanged)
                m_listener.progressChanged(name, count, m_total);
        };
    }

    const LasConversionRequest& m_request;
    const LasConversionListener& m_listener;
    std::uint64_t m_processed = 0;
    std::uint64_t m_total = 0;
    bool m_writing = false;
};

} // namespace

std::string LasConversionService::DeclaredSystem(const std::string& path)
{
    return Las::ReadSpatialReference(Las::ReadHeader(path)).Wkt();
}

LasConversionResult LasConversionService::Convert(const LasConversionRequest& request,
                                                  const LasConversionListener& listener,
                                                  const JqShared::CancelCallback& canceled)
{
    return LasConversionTask(request, listener).Run(canceled);
}

QString ConvertedLasPath(const QString& input, const QString& outputFolder)
{
    return QDir(outputFolder).filePath(QFileInfo(input).completeBaseName() + "_T.las");
}

QString FindClashingOutput(const QStringList& inputs, const QString& outputFolder)
{
    QSet<QString> taken;
    for (const QString& input : inputs)
        taken << DeVozIO::SamePathKey(input);
    for (const QString& input : inputs) {
        const QString output = ConvertedLasPath(input, outputFolder);
        if (taken.contains(DeVozIO::SamePathKey(output)))
            return output;
        taken << DeVozIO::SamePathKey(output);
    }
    return {};
}

QStringList FindReplacedOutputs(const QStringList& inputs, const QString& outputFolder)
{
    QStringList found;
    for (const QString& input : inputs)
        if (const QString output = ConvertedLasPath(input, outputFolder); QFile::exists(output))
            found << output;
    return found;
}

} // namespace DeVozService
