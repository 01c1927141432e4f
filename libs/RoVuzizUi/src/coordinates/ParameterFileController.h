#pragma once

#include "FileWriteResult.h"
#include "coordinates/CoordinateContext.h"

namespace RoVuzizUi {

/// The set that a program opens with and that "应用于本项目" writes. It need not exist.
QString DefaultT47ParameterFilePath();
/// "甲/控制点.csv": what it was made from, else the file itself.
QString NameOfDefaultParameters();
/// The same for whichever file: only the project's is a copy.
QString NameOfParameters(const QString& path);
/// Whose that set is, as far as it has served.
JobData JobOfDefaultParameters();

/// Moves the panel's set from and to T47 files.
class ParameterFileController {
public:
    explicit ParameterFileController(const CoordinateContext& context) : m_context(context) {}

    void loadDefaultParameters();
    /// False when no set was read.
    bool importT47Parameters();
    void applyParametersToProject();
    void saveParametersAs();

    /// Keeps for the next start whose the project's set is.
    void rememberJob() const;
    /// Whether the panel's set was read from a file or written to one.
    bool hasStoredParameters() const;

private:
    const JqDomain::T47ParameterSet& currentSet() const;
    void noteStored() { m_stored = currentSet(); }
    JqDomain::FileWriteResult saveCurrentParameters(const QString& path, const QString& origin);
    void reportSaveFailure(const QString& pattern, const std::string& reason);

    CoordinateContext m_context;
    JqDomain::T47ParameterSet m_stored;
    QString m_projectVersion; ///< of the project's file, when this window read or wrote it
};

} // namespace RoVuzizUi
