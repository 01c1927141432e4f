#include "road/HintcadText.h"

#include "files/TextFile.h"
#include "road/StationText.h"
#include "text/Utf8.h"

#include <QDir>

namespace JqIO {
namespace {

constexpr const char* Blanks = " \t";

QString FindIgnoringCase(const QString& path)
{
    const QFileInfo file(path);
    if (file.exists() || file.fileName().isEmpty() || file.path() == path)
        return path;
    const QDir folder(FindIgnoringCase(file.path()));
    for (const QString& name : folder.entryList())
        if (name.compare(file.fileName(), Qt::CaseInsensitive) == 0)
            return folder.filePath(name);
    return path;
}

} // namespace

std::string ReadLocalTextFile(const std::string& path)
{
    QString text =
        WithPlainDigits(ReadTextDetected(FindIgnoringCase(ToQString(path).replace('\\', '/'))));
    if (!text.contains('\n'))
        text.replace('\r', '\n'); // from an old Mac
    return text.remove('\r').toStdString();
}

Tokens::Tokens(std::string_view line)
{
    for (std::size_t end = 0, start; (start = line.find_first_not_of(Blanks, end)) != line.npos;) {
        end = line.find_first_of(Blanks, start);
        m_tokens.push_back(line.substr(start, end - start));
    }
}

double Tokens::number(int place) const
{
    return JqAlgorithm::ParseLeadingNumber(text(place));
}

HintcadLines::HintcadLines(const std::string& path, std::string_view keyword)
    : m_text(ReadLocalTextFile(path))
{
    m_header = ToQString(next()).toUpper().toStdString();
    if (m_header.find(keyword) == m_header.npos)
        m_text.clear();
}

std::string_view HintcadLines::next()
{
    if ((m_ranOut = atEnd()))
        return {};
    const std::size_t end = std::min(m_text.find('\n', m_position), m_text.size());
    const std::size_t start = std::exchange(m_position, end + 1);
    return std::string_view(m_text).substr(start, end - start);
}

std::string_view HintcadLines::nextNotBlank()
{
    for (;;)
        if (const std::string_view line = next();
            m_ranOut || line.find_first_not_of(Blanks) != line.npos)
            return line;
}

void HintcadLines::skip(double count)
{
    for (int skipped = 0; skipped + 1 <= count && !m_ranOut; ++skipped)
        next();
}

} // namespace JqIO
