#pragma once

#include <QJsonObject>
#include <QString>

namespace Gorvath {

/// The folder through which the worker and Bastolin talk.
class Exchange {
public:
    explicit Exchange(QString folder) : m_folder(std::move(folder)) {}

    QString Path(const QString& name) const { return m_folder + '/' + name; }

    /// Each looks at the disk. Any thread may ask.
    bool IsCanceled() const;
    void ThrowIfCanceled() const;

    /// For one thread at a time. A report that can't be written is dropped.
    void Report(int percent, const QString& phase);

private:
    QString m_folder;
    QByteArray m_lastReport;
};

/// What the worker answers when it can't do its work.
QJsonObject FailureResult(const std::string& message);

/// All or nothing; throws the user's message.
void SaveOutput(const QString& path, const QByteArray& content);
void SaveOutput(const QString& path, const QJsonObject& content);

} // namespace Gorvath
