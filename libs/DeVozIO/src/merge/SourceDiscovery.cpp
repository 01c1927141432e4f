#include "merge/PointCloudMergeProcessor.h"

#include "files/FolderListing.h"
#include "merge/LasGpsTimes.h"
#include "merge/MergeCommon.h"
#include "pointcloud/LasSources.h"
#include "text/Utf8.h"
#include "trajectory/SbetReader.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <ranges>
#include <set>

namespace DeVozIO {
namespace {

using namespace JqDomain;
using Tokens = std::set<QString>;

Tokens ExtractNameTokens(const QString& text)
{
    static const QRegularExpression word(R"([a-z]+|\d+|[\x{3400}-\x{9fff}]+)");
    static const QStringList meaningless{"las",  "laz",   "terra", "trajectory", "merge",
                                         "sbet", "point", "cloud", "pointcloud"};
    Tokens tokens;
    for (const auto& match : word.globalMatch(text.toLower()))
        if (match.capturedLength() >= 2 && !meaningless.contains(match.captured()))
            tokens.insert(match.captured());
    return tokens;
}

const QString JoinBlocksFirst = "同一架次分块导出的点云，请先合成一个 LAS/LAZ 文件，再重新识别。";

struct Cloud {
    explicit Cloud(const QString& file) : path(file) { CallIt(QFileInfo(file).completeBaseName()); }

    void CallIt(const QString& newName)
    {
        name = newName;
        tokens = ExtractNameTokens(name);
    }

    /// A shared number outweighs any word.
    qsizetype NameScore(const Tokens& others) const
    {
        qsizetype score = 0;
        for (const QString& token : tokens)
            if (others.contains(token))
                score += token.front().isDigit() ? 10 * token.size() + 1000 : token.size() + 100;
        return score;
    }

    bool WasRecordedDuring(std::pair<double, double> flight,
                           const JqShared::CancelCallback& canceled)
    {
        if (!times)
            times = ReadLasGpsTimeRange(path.toStdString(), canceled);
        return times->declared.Overlaps(flight.first, flight.second, 180) ||
               times->swapped.Overlaps(flight.first, flight.second, 180);
    }

    QString path;
    QString name;
    Tokens tokens;
    std::optional<JqAlgorithm::GpsTimeRange> times;
    std::vector<std::string> sbetPaths;
};

/// Software that leaves its result under one name in every flight's folder tells the flights by
/// these folders alone.
void NameAfterFolders(std::vector<Cloud>& clouds)
{
    QStringList paths;
    for (const Cloud& cloud : clouds)
        paths << cloud.path;
    const qsizetype shared = JqIO::CommonParentDirectory(paths, {}).size() + 1;
    const auto folders = [&](const Cloud& cloud) {
        return cloud.path.mid(shared).section('/', 0, -2).split('/', Qt::SkipEmptyParts);
    };
    for (const std::vector<Cloud> known = clouds; Cloud & cloud : clouds) {
        QStringList others;
        for (const Cloud& other : known)
            if (other.name == cloud.name && other.path != cloud.path)
                others << folders(other) << other.name;
        QStringList own = folders(cloud);
        if (others.isEmpty() || own.isEmpty())
            continue;
        const QString all = own.join('/');
        own.removeIf([&](const QString& folder) { return others.contains(folder); });
        cloud.CallIt(own.value(0, all));
    }
}

std::vector<Cloud> CheckedClouds(const std::vector<std::string>& paths)
{
    std::vector<Cloud> clouds;
    for (const std::string& given : paths) {
        const QString path = ToQString(AbsoluteCloudPath(given));
        Accept(QFileInfo(path).isFile() && IsLasPath(path.toStdString()), "点云文件无效：" + path);
        Accept(std::ranges::count(clouds, path, &Cloud::path) == 0, "点云文件重复：" + path);
        clouds.emplace_back(path);
    }
    NameAfterFolders(clouds);
    return clouds;
}

QStringList CheckedSbetFiles(const std::vector<std::string>& paths)
{
    QStringList files;
    for (const std::string& given : paths) {
        files << ToQString(AbsoluteCloudPath(given));
        Accept(QFileInfo(files.last()).isFile() &&
                   files.last().endsWith("_sbet.out", Qt::CaseInsensitive),
               "SBET 航迹文件无效：" + files.last());
    }
    Accept(!files.isEmpty(), "航迹文件列表为空，请添加或从目录导入 *_sbet.out 文件。");
    files.removeDuplicates();
    files.sort(Qt::CaseInsensitive);
    return files;
}

/// The folders above all files tell none from another, though a date in them may look like it.
qsizetype SharedFolderLength(const std::vector<Cloud>& clouds, QStringList paths)
{
    for (const Cloud& cloud : clouds)
        paths << cloud.path;
    return JqIO::CommonParentDirectory(paths, {}).size();
}

Cloud* MatchByName(std::vector<Cloud>& clouds, const Tokens& tokens)
{
    const auto score = [&](const Cloud& cloud) { return cloud.NameScore(tokens); };
    Cloud& best = *std::ranges::max_element(clouds, {}, score);
    return std::ranges::count(clouds, score(best), score) == 1 ? &best : nullptr;
}

Cloud& MatchByTime(std::vector<Cloud>& clouds, const QString& sbetPath,
                   const JqShared::CancelCallback& canceled)
{
    const auto fits = [&, flight = ReadSbetTimeRange(sbetPath.toStdString())](Cloud& cloud) {
        return cloud.WasRecordedDuring(flight, canceled);
    };
    const auto fitting = std::ranges::count_if(clouds, fits);
    Accept(fitting == 1, "航迹文件无法通过名称或 GPS 时间唯一匹配点云：" + sbetPath +
                             (fitting > 1 ? "。" + JoinBlocksFirst : ""));
    return *std::ranges::find_if(clouds, fits);
}

bool HasNoTrajectory(const Cloud& cloud)
{
    return cloud.sbetPaths.empty();
}

/// Where every cloud gets a trajectory by its times, they are right and the names were not: a
/// drone's counter begins anew each day.
bool RematchByTime(std::vector<Cloud>& clouds, const QStringList& sbetFiles,
                   const JqShared::CancelCallback& canceled)
{
    std::vector<Cloud> matched = clouds;
    for (Cloud& cloud : matched)
        cloud.sbetPaths.clear();
    const bool complete = JqShared::Attempt(nullptr, [&] {
        for (const QString& path : sbetFiles)
            MatchByTime(matched, path, canceled).sbetPaths.push_back(path.toStdString());
    });
    if (!complete || std::ranges::any_of(matched, HasNoTrajectory))
        return false;
    clouds = std::move(matched);
    return true;
}

/// The last word or number of its name that no other cloud has, else the whole name.
QString DeriveSourceId(const Cloud& cloud, const std::vector<Cloud>& clouds)
{
    static const QRegularExpression separator(R"([^A-Za-z0-9\x{3400}-\x{9fff}]+)");
    const QStringList parts = cloud.name.split(separator, Qt::SkipEmptyParts);
    for (const QString& part : std::views::reverse(parts)) {
        const Tokens tokens = ExtractNameTokens(part);
        for (const QString& token : std::views::reverse(tokens))
            if (std::ranges::count_if(
                    clouds, [&](const Cloud& other) { return other.tokens.contains(token); }) == 1)
                return token;
    }
    return cloud.name;
}

std::vector<PointCloudMergeSource> NamedSources(const std::vector<Cloud>& clouds)
{
    std::vector<PointCloudMergeSource> sources;
    std::set<QString> taken;
    for (const Cloud& cloud : clouds) {
        Accept(!HasNoTrajectory(cloud), "点云没有匹配到航迹：" + cloud.path +
                                            "。它若不是架次的原始点云，请移出所选目录。" +
                                            JoinBlocksFirst);
        QString id = DeriveSourceId(cloud, clouds);
        if (taken.contains(id))
            id = cloud.name;
        Accept(taken.insert(id).second, "自动来源编号不唯一，请调整点云文件名。");
        sources.push_back({id.toStdString(), cloud.path.toStdString(), cloud.sbetPaths});
    }
    return sources;
}

} // namespace

PointCloudMergeDiscoveryResult
PointCloudMergeProcessor::DiscoverSources(const PointCloudMergeDiscoveryRequest& request,
                                          const JqShared::CancelCallback& canceled)
{
    PointCloudMergeDiscoveryResult result;
    GuardInPlace(result, {.failurePrefix = "自动匹配失败："}, [&] {
        Accept(request.pointCloudPaths.size() >= 2, "阶梯接边至少需要两个点云文件。");
        Accept(IsLasClass(request.deletedClass), "删除分类必须位于 0 到 31。");
        std::vector<Cloud> clouds = CheckedClouds(request.pointCloudPaths);
        const QStringList sbetFiles = CheckedSbetFiles(request.sbetPaths);
        result.sbetCount = sbetFiles.size();
        const qsizetype shared = SharedFolderLength(clouds, sbetFiles);
        int matchedByTime = 0;
        for (const QString& path : sbetFiles) {
            Cloud* named = MatchByName(clouds, ExtractNameTokens(path.mid(shared)));
            (named ? *named : MatchByTime(clouds, path, canceled))
                .sbetPaths.push_back(path.toStdString());
            matchedByTime += !named;
        }
        if (std::ranges::any_of(clouds, HasNoTrajectory) &&
            RematchByTime(clouds, sbetFiles, canceled))
            matchedByTime = sbetFiles.size();
        result.sources = NamedSources(clouds);
        result.message =
            QString(
                "已从列表自动匹配 %1 个点云和 %2 个 SBET 航迹文件，其中 GPS 时间兜底匹配 %3 个。")
                .arg(clouds.size())
                .arg(result.sbetCount)
                .arg(matchedByTime)
                .toStdString();
    });
    return result;
}

} // namespace DeVozIO
