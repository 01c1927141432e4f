#include "imagery/ConfigFile.h"

#include <QFile>
#include <QJsonDocument>

namespace Terrolan {

QByteArray ReadConfigFileBytes(const QString& path, QString* error)
{
    QFile file(path);
    if (file.open(QIODevice::ReadOnly | QIODevice::Text))
        return file.readAll();
    if (error)
        *error = QString("无法打开文件：%1").arg(path);
    return {};
}

std::optional<QJsonObject> ReadConfigObject(const QString& path, const QString& parseFailure,
                                            QString* error)
{
    const QByteArray bytes = ReadConfigFileBytes(path, error);
    if (bytes.isEmpty())
        return std::nullopt;
    QJsonParseError problem;
    const QJsonDocument document = QJsonDocument::fromJson(bytes, &problem);
    if (document.isObject())
        return document.object();
    // An array is sound JSON, and the parser would give "no error" as the reason.
    if (problem.error == QJsonParseError::NoError)
        problem = {.offset = 0, .error = QJsonParseError::MissingObject};
    if (error)
        *error = parseFailure.arg(QString("第 %1 行，%2")
                                      .arg(bytes.left(problem.offset).count('\n') + 1)
                                      .arg(problem.errorString()));
    return std::nullopt;
}

} // namespace Terrolan
