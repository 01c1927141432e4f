#pragma once

#include "TestFiles.h"
#include "app/ProgramFolders.h"

#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

namespace JqTest {

/// A shell script in the place of the GNSS worker program. While the object lives, its folder is
/// the program folder. Each run notes its call, copies the prepared files into the exchange
/// folder, and then runs the commands, which find that folder in $here and the request in $1.
class ScriptedWorker {
public:
    static constexpr char Crash[] = "kill -KILL $$";
    static constexpr char Hang[] = "exec sleep 600"; // deaf to the cancel file too
    static constexpr char WaitForCancel[] =
        "until [ -e \"$here/cancel\" ]; do sleep 0.02; done; touch \"$here/stopped\"";

    ScriptedWorker()
    {
        JqShared::SetProgramDirectory(m_home.path());
        QDir().mkpath(m_home.path("prepared"));
        const QString program = m_home.write("Gorvath.exe", R"sh(#!/bin/sh
home=$(dirname "$0")
here=$(dirname "$1")
echo >> "$home/runs"
printf '%s\n' "$(pwd -P)" "$@" > "$home/call"
cat "$1" > "$home/request.json"
cp -R "$home/prepared/." "$here"
. "$home/commands"
)sh");
        QFile::setPermissions(program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        thenRun("");
    }

    ~ScriptedWorker() { JqShared::SetProgramDirectory({}); }

    /// `name` is relative to the exchange folder.
    void prepareBytes(const QString& name, const QByteArray& bytes) const
    {
        m_home.write("prepared/" + name, bytes);
    }

    void prepare(const QString& name, const QJsonObject& content) const
    {
        prepareBytes(name, QJsonDocument(content).toJson());
    }

    void thenRun(const QByteArray& commands) const { m_home.write("commands", commands + "\n"); }

    /// A file beside the program; the commands find the folder in $home.
    QString path(const QString& name) const { return m_home.path(name); }

    int runCount() const { return int(QFile(path("runs")).size()); }

    QJsonObject lastRequest() const
    {
        return QJsonDocument::fromJson(m_home.read("request.json")).object();
    }

    /// The working folder, then the arguments.
    QStringList lastCall() const
    {
        return QString::fromUtf8(m_home.read("call")).split('\n', Qt::SkipEmptyParts);
    }

private:
    TempFolder m_home;
};

} // namespace JqTest
