// How soon each program's window answers, what memory it has then, and how many cores it takes
// while nobody touches it, shown and minimised. Needs a display:
// scripts/with-display Benchmark.programs
#include <QDateTime>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

struct Program {
    const char* path;
    const char* view = ""; // the text of its tab
};

constexpr Program Programs[] = {
    {"Jq/Bastolin"},
    {"Jq/Jq"},
    {"Jq/Pelorin"},
    {"Jq/Quillet"},
    {"DeVoz/Drusket"},
    {"DeVoz/Lumivex"},
    {"DeVoz/Sarvelt"},
    {"DeVoz/Terrolan", "平面"},
    {"DeVoz/Terrolan", "投影三维"},
    {"DeVoz/Terrolan", "三维地球"},
    {"Tobrisk"},
};

void Watch(benchmark::State& state, const Program& program)
{
    const QTemporaryDir home;
    const QString log = home.filePath("log");
    QProcess process;
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("HOME", home.path());
    environment.insert("QT_PLUGIN_PATH", JQ_BUILD "/benchmarks/plugins");
    environment.insert("QT_QPA_GENERIC_PLUGINS", "observer");
    environment.insert("JQ_OBSERVER_LOG", log);
    environment.insert("JQ_OBSERVER_VIEW", program.view);
    for ([[maybe_unused]] auto each : state) {
        environment.insert("JQ_OBSERVER_STARTED_MS",
                           QString::number(QDateTime::currentMSecsSinceEpoch()));
        process.setProcessEnvironment(environment);
        process.start(QString(JQ_BUILD "/suite/%1.exe").arg(program.path));
        process.waitForFinished(-1);
    }
    QFile found(log);
    if (!found.open(QIODevice::ReadOnly))
        return state.SkipWithError("it never showed its window");
    for (QByteArray line = found.readLine(); !line.isEmpty(); line = found.readLine())
        state.counters[line.split(' ')[0].toStdString()] = line.split(' ')[1].trimmed().toDouble();
}

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    for (const Program& program : Programs)
        benchmark::RegisterBenchmark((std::string(program.path) + ' ' + program.view).c_str(),
                                     Watch, program)
            ->Iterations(1);
    benchmark::RunSpecifiedBenchmarks();
}
