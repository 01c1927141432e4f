#include "raster/OutputPlan.h"

#include "SamePath.h"
#include "raster/RasterSidecars.h"

#include <QDir>
#include <QFileInfo>
#include <QHash>
#include <QSet>

namespace Drusket {

using DeVozIO::SamePathKey;

namespace {

QString OutputPathFor(const QString& inputPath, const QString& folder, const QString& format)
{
    const QFileInfo input(inputPath);
    const QString suffix = format == "same" ? input.suffix().trimmed().toLower() : format;
    return QDir(folder).absoluteFilePath(
        suffix.isEmpty() ? input.fileName() : input.completeBaseName() + '.' + suffix);
}

QStringList OutputCompanionFiles(const QString& output)
{
    return QStringList(output) + DeVozIO::OutputSidecarPaths(output);
}

} // namespace

OutputPlan PlanOutputs(const QStringList& inputs, const QString& folder, const QString& format)
{
    QHash<QString, QString> inputByKey;
    for (const QString& input : inputs)
        inputByKey.insert(SamePathKey(input), input);

    OutputPlan plan;
    QSet<QString> taken;
    for (const QString& input : inputs) {
        const QString output = OutputPathFor(input, folder, format);
        plan.outputs << output;
        if (plan.replacedInput.isEmpty())
            plan.replacedInput = inputByKey.value(SamePathKey(output));
        for (const QString& file : OutputCompanionFiles(output)) {
            const QString key = SamePathKey(file);
            if (taken.contains(key)) {
                plan.duplicates << file;
                break;
            }
            taken << key;
            if (QFileInfo::exists(file))
                plan.existing << file;
        }
    }
    return plan;
}

} // namespace Drusket
