#include "trajectory/RinexText.h"

#include "Errors.h"

#include <cstdarg>
#include <ctime>

namespace Gorvath {

CalendarTime ToCalendar(std::int64_t seconds)
{
    const std::time_t time = seconds;
    std::tm t{};
    gmtime_r(&time, &t);
    return {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec};
}

TextOutput::TextOutput(const QString& path) : m_file(path)
{
    Require(m_file.open(QIODevice::WriteOnly), "无法保存解算资料：" + path);
}

void TextOutput::Add(const char* format, ...)
{
    char text[256];
    std::va_list values;
    va_start(values, format);
    const int length = std::vsnprintf(text, sizeof text, format, values);
    va_end(values);
    m_text.append(text, std::clamp<int>(length, 0, sizeof text - 1));
    constexpr std::size_t PieceBytes = 1 << 20;
    if (m_text.size() >= PieceBytes)
        Write();
}

void TextOutput::AddHeader(const std::string& content, const char* label)
{
    Add("%-60s%s\n", content.c_str(), label);
}

void TextOutput::Close()
{
    Write();
    m_file.close();
    Require(m_file.error() == QFile::NoError, "无法保存解算资料：" + m_file.fileName());
}

void TextOutput::Write()
{
    Require(m_file.write(m_text.data(), qint64(m_text.size())) == qint64(m_text.size()),
            "无法保存解算资料：" + m_file.fileName());
    m_text.clear();
}

} // namespace Gorvath
