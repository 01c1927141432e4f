#include "drone/SortieLoading.h"

#include "drone/DjiFlightPhotoKmlService.h"
#include "drone/PosFileReader.h"
#include "drone/SortieMatching.h"
#include "files/FolderListing.h"
#include "jobs/ParallelFor.h"

#include <QDir>
#include <QHash>

#include <algorithm>
#include <mutex>

namespace JqService {
namespace {

using namespace JqDomain;
using PosFiles = std::vector<DjiPosReadResult>;
using Candidates = std::vector<std::vector<std::size_t>>; // POS files, for each sortie

constexpr char CheckFailed[] = "校验失败，未开始解算";

void ReportPosFile(const DjiPosReadResult& pos, const PhotoRunReport& report)
{
    if (!pos.message.empty())
        return report.Error("错误：POS读取失败 → %1 | %2", pos.path, pos.message);
    const auto fixed = std::ranges::count(pos.epochs, DjiPosQuality::Fixed, &DjiPosEpoch::quality);
    const auto floating =
        std::ranges::count(pos.epochs, DjiPosQuality::Float, &DjiPosEpoch::quality);
    report.Info("POS成果加载完成：%1，共 %2 条记录，点名 %3 | 固定:%4 浮动:%5 其他:%6",
                QFileInfo(ToQString(pos.path)).fileName(), pos.epochs.size(), pos.pointName, fixed,
                floating, std::ssize(pos.epochs) - fixed - floating);
}

PosFiles LoadPosFiles(const std::vector<std::string>& paths, const PhotoRunReport& report,
                      const JqShared::CancelCallback& canceled)
{
    report.Progress(0, paths.size());
    report.Status("正在加载POS成果文件…");
    if (paths.empty())
        report.Stop("错误：未添加POS成果文件", CheckFailed);

    PosFiles results(paths.size());
    std::mutex reporting;
    std::size_t finished = 0;
    const auto loadPosFileTask = [&](std::size_t index, unsigned) {
        if (!JqShared::IsCanceled(canceled))
            results[index] = JqIO::ParsePosFile(ToQString(paths[index]), canceled);
        if (JqShared::IsCanceled(canceled))
            return;
        const std::lock_guard lock(reporting);
        report.Progress(++finished, paths.size());
        ReportPosFile(results[index], report);
    };
    JqShared::ParallelFor(paths.size(), JqShared::HardwareThreads(), loadPosFileTask);
    report.StopIfCanceled(canceled);

    if (std::ranges::any_of(results, [](const auto& pos) { return !pos.message.empty(); }))
        report.Stop("错误：POS文件校验未通过，已停止解算", "POS文件校验失败，未开始解算");
    report.Info("POS文件解析完成：成功 %1 个，共 %2 个", results.size(), paths.size());
    return results;
}

/// Each folder is walked once, for it often lies on a share.
std::vector<Sortie> ListSorties(const std::vector<std::string>& mrkPaths)
{
    QHash<QString, QStringList> listings;
    std::vector<Sortie> sorties;
    for (const std::string& path : mrkPaths) {
        const QFileInfo mrkFile(ToQString(path));
        const QString folder = mrkFile.absolutePath();
        if (!listings.contains(folder))
            listings[folder] = JqIO::ListFilesInTree(folder);
        sorties.push_back({mrkFile, listings[folder]});
    }
    return sorties;
}

Candidates FindCandidates(const std::vector<Sortie>& sorties, const PosFiles& posFiles)
{
    std::vector<std::string> pointNames;
    for (const auto& pos : posFiles)
        pointNames.push_back(pos.pointName);
    Candidates candidates;
    for (const Sortie& sortie : sorties) {
        JqAlgorithm::SortieNames names{{},
                                       sortie.mrkFile.completeBaseName().toStdString(),
                                       sortie.mrkFile.absoluteDir().dirName().toStdString()};
        for (const char* suffix : {"BIN", "RTK"})
            for (const QString& path : JqIO::FilterBySuffix(sortie.files, suffix))
                names.rawFiles.push_back(QFileInfo(path).completeBaseName().toStdString());
        candidates.push_back(JqAlgorithm::MatchingPointNames(names, pointNames));
    }
    return candidates;
}

void RequireOneToOne(const Candidates& candidates, const std::vector<std::string>& mrkPaths,
                     const PosFiles& posFiles, const PhotoRunReport& report)
{
    std::vector<int> posUse(posFiles.size());
    for (const auto& found : candidates)
        if (found.size() == 1)
            ++posUse[found[0]];
    for (std::size_t pos = 0; pos < posFiles.size(); ++pos)
        if (posUse[pos] == 0)
            report.Info("警告：未使用POS文件 → %1", posFiles[pos].path);

    std::vector<std::string> unmatched, ambiguous, shared;
    for (std::size_t i = 0; i < candidates.size(); ++i) {
        if (candidates[i].empty())
            unmatched.push_back(mrkPaths[i]);
        for (const std::size_t pos : candidates[i]) {
            const std::string pair = report.Text("%1 → %2", mrkPaths[i], posFiles[pos].path);
            if (candidates[i].size() > 1)
                ambiguous.push_back(pair);
            else if (posUse[pos] > 1)
                shared.push_back(pair);
        }
    }
    for (const auto& path : unmatched)
        report.Error("错误：未匹配MRK文件 → %1", path);
    for (const auto& pair : ambiguous)
        report.Error("错误：MRK匹配到多个POS文件 → %1", pair);
    for (const auto& pair : shared)
        report.Error("错误：多个MRK匹配到同一POS文件 → %1", pair);
    if (!unmatched.empty() || !ambiguous.empty() || !shared.empty())
        report.Stop("错误：MRK与POS未能完全一一匹配，已停止解算", CheckFailed);
    report.Info("MRK与POS有效匹配校验通过：%1组，未使用POS %2个", mrkPaths.size(),
                std::ranges::count(posUse, 0));
}

} // namespace

std::vector<Sortie> LoadSorties(const DjiPhotoCoordinateRequest& request,
                                const PhotoRunReport& report,
                                const JqShared::CancelCallback& canceled)
{
    PosFiles posFiles = LoadPosFiles(request.posFiles, report, canceled);
    std::vector<Sortie> sorties = ListSorties(request.mrkFiles);
    const Candidates candidates = FindCandidates(sorties, posFiles);
    RequireOneToOne(candidates, request.mrkFiles, posFiles, report);

    report.Progress(0, sorties.size());
    report.Status("正在统计全部架次照片数…");
    using MrkFiles = DjiFlightPhotoKmlService;
    for (std::size_t i = 0; i < sorties.size(); ++i) {
        sorties[i].pos = std::move(posFiles[candidates[i].front()]);
        auto mrk = MrkFiles::ReadMrkFile(request.mrkFiles[i]);
        if (mrk.success && mrk.invalidLineCount > 0)
            report.Error("错误：MRK文件有 %1 行无法读取→%2", mrk.invalidLineCount,
                         sorties[i].mrkFile.fileName());
        sorties[i].exposures = std::move(mrk.exposures);
        report.Progress(i + 1, sorties.size());
    }
    return sorties;
}

} // namespace JqService
