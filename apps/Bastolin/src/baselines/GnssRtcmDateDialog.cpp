#include "baselines/GnssRtcmDateDialog.h"

#include "gnss/GpsTime.h"
#include "text/Utf8.h"

#include <QDate>
#include <QFileInfo>
#include <QLabel>

#include <set>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

GnssRtcmDateDialog::GnssRtcmDateDialog(QWidget* parent, const Project& project, const QString& path,
                                       const QString& message)
    : QInputDialog(parent), m_fileName(QFileInfo(path).fileName())
{
    setObjectName("gnssRtcmImportDate");
    setWindowTitle("确认 RTCM3 采集日期");
    setModal(true);
    setLabelText(m_fileName + '\n' + message + "\n日期格式：yyyy-MM-dd");
    setOkButtonText("继续导入");
    setCancelButtonText("取消导入");
    findChild<QLabel*>()->setTextFormat(Qt::PlainText);

    std::set<std::string> days;
    for (const ObservationFile& file : project.files)
        if (file.startGps > 0)
            days.insert(GpsSecondsToUtcText(file.startGps).substr(0, 10));
    setTextValue(days.size() == 1 ? ToQString(*days.begin()) : QString());
}

double GnssRtcmDateDialog::noonGps() const
{
    const QString text = textValue().trimmed();
    const QDate date = QDate::fromString(text, "yyyy-MM-dd");
    if (!date.isValid() || date < QDate(1980, 1, 6) || date.toString("yyyy-MM-dd") != text)
        return 0;
    return UtcTextToGpsSeconds(ToUtf8StdString(text) + "T12:00:00Z");
}

void GnssRtcmDateDialog::done(int result)
{
    if (result == Accepted && noonGps() == 0)
        setLabelText(m_fileName + "\n日期无效，请输入 UTC 采集日期，格式为 yyyy-MM-dd。");
    else
        QInputDialog::done(result);
}

} // namespace DuVazuVa
