#include "worker/Exchange.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/WriteFailure.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QJsonDocument>

#include <utility>

namespace Gorvath {

bool Exchange::IsCanceled() const
{
    return QFile::exists(Path("cancel"));
}

void Exchange::ThrowIfCanceled() const
{
    if (IsCanceled())
        throw JqShared::Canceled("已取消");
}

void Exchange::Report(int percent, const QString& phase)
{
    const QByteArray report = QJsonDocument({{"percent", percent}, {"phase", phase}}).toJson();
    if (std::exchange(m_lastReport, report) == report)
        return;
    // Its reader passes over a torn file, so it isn't worth waiting for the disk.
    if (QFile file(Path("progress.json")); file.open(QIODevice::WriteOnly))
        file.write(report);
}

QJsonObject FailureResult(const std::string& message)
{
    return {{"success", false}, {"message", ToQString(message)}};
}

void SaveOutput(const QString& path, const QByteArray& content)
{
    if (JqIO::SaveFile(path, content) == JqIO::SaveOutcome::Saved)
        return;
    JqIO::RequireSpaceIn(QFileInfo(path).path());
    ThrowRuntimeError("无法保存解算资料：" + path);
}

void SaveOutput(const QString& path, const QJsonObject& content)
{
    SaveOutput(path, QJsonDocument(content).toJson());
}

} // namespace Gorvath
