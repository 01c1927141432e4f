#include "gnss/imports/BaselineText.h"

#include "files/FilePaths.h"
#include "files/TextFile.h"
#include "gnss/NetworkTextFields.h"
#include "text/TextColumns.h"
#include "text/Utf8.h"

namespace JqIO::Gnss {

BaselineText::BaselineText(const std::string& path)
    : m_path(JqIO::AbsolutePath(path)), m_bytes(ReadNetworkFileBytes(ToQString(path)).toStdString())
{
    if (m_bytes.starts_with("\xEF\xBB\xBF"))
        m_bytes.erase(0, 3);
    m_isUtf8 = QByteArrayView(m_bytes).isValidUtf8();
}

std::string BaselineText::Decoded(std::string_view field) const
{
    field = JqShared::Trimmed(field);
    return m_isUtf8 ? std::string(field) : DecodeGbk(field).toStdString();
}

std::vector<std::string_view> SplitBytes(std::string_view text, char separator)
{
    std::vector<std::string_view> pieces;
    for (auto end = text.find(separator); end != text.npos; end = text.find(separator)) {
        pieces.push_back(text.substr(0, end));
        text.remove_prefix(end + 1);
    }
    pieces.push_back(text);
    return pieces;
}

double ParseNumberField(std::string_view field, const char* name)
{
    return ParseFiniteDouble(ToQString(field), name);
}

} // namespace JqIO::Gnss
