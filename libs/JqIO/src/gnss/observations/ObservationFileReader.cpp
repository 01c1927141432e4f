#include "gnss/observations/ObservationFileReader.h"

#include "files/Sha256Digest.h"
#include "gnss/GpsTime.h"
#include "gnss/observations/GnsFileReader.h"
#include "gnss/observations/HcnFileReader.h"
#include "gnss/observations/RinexFileReader.h"
#include "text/NewUuid.h"

#include <QFileInfo>

namespace JqIO::Gnss {
namespace {

using JqDomain::Gnss::GpsSecondsToUtcText;
using JqDomain::Gnss::ObservationFile;

enum class Format { Gns, Hcn, Rinex };

Format RecognizeFormat(const QFileInfo& info)
{
    QFile file(info.filePath());
    const QByteArray start = file.open(QIODevice::ReadOnly) ? file.read(30) : QByteArray();
    const QString suffix = info.suffix().toLower();
    if (suffix == "gns" || start.startsWith("ZHD COLLECTED DATA FILE"))
        return Format::Gns;
    if (suffix == "hcn" || start == "HUACENAV COLLECTED DATA FILE\r\n")
        return Format::Hcn;
    return Format::Rinex;
}

} // namespace

bool ReadObservationFile(const std::string& path, ObservationFile& out,
                         const std::function<bool()>& canceled, const std::string& knownFingerprint,
                         const std::function<void(int)>& progress)
{
    const QFileInfo info(QString::fromStdString(path));
    ObservationFile record;
    record.id = JqShared::NewUuid().toStdString();
    record.path = info.absoluteFilePath().toStdString();
    record.name = info.fileName().toStdString();

    ImportControl control(canceled, progress);
    const Format format = RecognizeFormat(info);
    if (format == Format::Gns)
        ReadGnsFile(record, control);
    else if (format == Format::Hcn)
        ReadHcnFile(record, control);
    else if (!ReadRinexFile(record, control))
        return false;

    if (record.station.empty())
        record.station = info.completeBaseName().toStdString();
    if (record.station.empty()) // named like ".obs"; a project can't hold a nameless station
        record.station = record.name;
    record.startUtc = GpsSecondsToUtcText(record.startGps);
    record.endUtc = GpsSecondsToUtcText(record.endGps);
    record.fingerprint =
        knownFingerprint.empty() ? ComputeFileFingerprint(path, canceled) : knownFingerprint;
    out = std::move(record);
    return true;
}

std::string ComputeFileFingerprint(const std::string& path, const std::function<bool()>& canceled,
                                   const std::function<void(int)>& progress)
{
    QFile file(QString::fromStdString(path));
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return {};
    const ImportControl control(canceled, {});
    const qint64 size = std::max<qint64>(file.size(), 1);
    QByteArray chunk(1024 * 1024, Qt::Uninitialized);
    Sha256Digest hash;
    for (;;) {
        control.ThrowIfCanceled();
        const qint64 count = file.read(chunk.data(), chunk.size());
        if (count < 0)
            return {};
        if (count == 0)
            return hash.HexDigest();
        hash.Add({chunk.constData(), count});
        if (progress)
            progress(int(std::min<qint64>(file.pos() * 100 / size, 100)));
    }
}

} // namespace JqIO::Gnss
