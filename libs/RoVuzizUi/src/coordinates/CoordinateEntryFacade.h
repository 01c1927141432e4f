#pragma once

#include "coordinates/CoordinateTransformWorkflow.h"
#include "coordinates/T47ParameterWorkflow.h"

#include <QObject>

namespace RoVuzizUi {

/// A coordinate window's one road to the workflows. Failures are in the results.
class CoordinateEntryFacade : public QObject {
public:
    using QObject::QObject;

    JqDomain::T47CalculationResult
    calculateT47Parameters(const JqDomain::T47CalculationRequest& request) const
    {
        return m_parameters.Calculate(request);
    }
    JqDomain::T47ParameterFileResult loadT47Parameters(const QString& path) const
    {
        return m_parameters.LoadParameterFile(path.toStdString());
    }
    JqDomain::FileWriteResult
    saveT47Parameters(const JqDomain::T47ParameterSaveRequest& request) const
    {
        return m_parameters.SaveParameterFile(request);
    }
    JqDomain::T47TransformResult transformPoint(const JqDomain::T47TransformRequest& request) const
    {
        return m_parameters.Transform(request);
    }

    /// Reads, converts and saves whole tables.
    const JqWorkflow::ICoordinateTransformWorkflow& tables() const { return m_tables; }

private:
    JqWorkflow::CoordinateTransformWorkflow m_tables;
    JqWorkflow::T47ParameterWorkflow m_parameters;
};

/// The set that a program opens with and that "应用于本项目" writes. It need not exist.
QString DefaultT47ParameterFilePath();

} // namespace RoVuzizUi
