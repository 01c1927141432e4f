#pragma once

#include "gnss/baselines/TaskProcessing.h"

namespace JqWorkflow {

/// "已完成", "已取消" or "失败".
const char* TaskStateText(const JqDomain::Gnss::BaselineProcessingResult& result);

/// `state` is "处理中", with the worker's percent (-1: unknown) and phase, and then never the same
/// twice running. It names all the tasks that the step serves: a whole group of record points while
/// the worker solves them together. A task's last call names it alone, with its TaskStateText, 100
/// or 0, and its result's message.
using BatchProgressCallback =
    std::function<void(const std::vector<std::string>& taskIds, const std::string& state,
                       int percent, const std::string& phase)>;

/// Once for each result, before that task's last progress. Only a success is assessed.
using BatchFinishedCallback = std::function<void(const JqDomain::Gnss::BaselineProcessingResult&,
                                                 const JqDomain::Gnss::BaselineQualityAssessment&)>;

using TaskGroupProcessor = std::function<decltype(JqService::Gnss::ProcessTaskGroup)>;

/// Solves the tasks, each once, on at most four threads, and blocks until all have ended. Record
/// points that one run of the worker can solve go together. The callbacks may be empty, and are
/// called from several threads at once; nobody may change the project meanwhile.
///
/// The results come in the order of `taskIds`. A task that a cancel kept from starting has none.
/// Whatever is thrown in a group fails that group's remaining tasks, and the others go on.
std::vector<JqDomain::Gnss::BaselineProcessingResult>
RunBaselineBatch(const JqDomain::Gnss::Project& project, const std::vector<std::string>& taskIds,
                 const JqShared::CancelCallback& cancel = {},
                 const BatchProgressCallback& progress = {},
                 const BatchFinishedCallback& finished = {},
                 const TaskGroupProcessor& processGroup = JqService::Gnss::ProcessTaskGroup);

} // namespace JqWorkflow
