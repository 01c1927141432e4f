#include "gnss/observations/ObservationFileReader.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QTemporaryFile>

#include <benchmark/benchmark.h>

namespace {

/// 50 MB of RINEX 3: about three hours at 1 s, 36 satellites on two frequencies.
const QString& RinexPath()
{
    static QTemporaryFile file;
    static const QString path = [] {
        file.open();
        file.write(QByteArray("     3.04           O                   M").leftJustified(60) +
                   "RINEX VERSION / TYPE\n" + QByteArray(60, ' ') + "END OF HEADER\n");
        const QByteArray signal =
            "  21000000.123 7 110000000.456 7     -1234.567          45.000  ";
        const QByteArray satellites = QByteArray("G05" + signal + signal + '\n').repeated(36);
        for (int second = 0; file.pos() < 50'000'000; ++second) {
            file.write(QString::asprintf("> 2024 05 01 %02d %02d %2d.0000000  0 36\n",
                                         second / 3600, second / 60 % 60, second % 60)
                           .toLatin1());
            file.write(satellites);
        }
        file.flush();
        return file.fileName();
    }();
    return path;
}

void Measure(benchmark::State& state, void (*work)(const QString& path))
{
    const QString& path = RinexPath();
    for ([[maybe_unused]] auto round : state)
        work(path);
    state.SetBytesProcessed(state.iterations() * QFileInfo(path).size());
}

void ScanRinex(const QString& path)
{
    JqDomain::Gnss::ObservationFile record;
    benchmark::DoNotOptimize(
        JqIO::Gnss::ReadObservationFile(path.toStdString(), record, {}, "known"));
}

void CountEpochLinesWithQt(const QString& path)
{
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    int epochs = 0;
    while (!file.atEnd())
        epochs += file.readLine().startsWith('>');
    benchmark::DoNotOptimize(epochs);
}

void Fingerprint(const QString& path)
{
    benchmark::DoNotOptimize(JqIO::Gnss::ComputeFileFingerprint(path.toStdString()));
}

void HashWithQt(const QString& path)
{
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    QCryptographicHash hash(QCryptographicHash::Sha256);
    hash.addData(&file);
    benchmark::DoNotOptimize(hash.result());
}

BENCHMARK_CAPTURE(Measure, ScanRinex, ScanRinex)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Measure, QtReadLine, CountEpochLinesWithQt)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Measure, Fingerprint, Fingerprint)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Measure, QtSha256, HashWithQt)->Unit(benchmark::kMillisecond);

} // namespace
