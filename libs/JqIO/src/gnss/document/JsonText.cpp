#include "gnss/document/JsonText.h"

#include "Errors.h"

#include <QString>
#include <QUtf8StringView>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace JqIO::Gnss {

namespace {

bool NeedsEscape(char character)
{
    return std::uint8_t(character) < 0x20 || character == '"' || character == '\\';
}

/// ASCII without escapes, like nearly all texts.
bool IsPlain(std::string_view text)
{
    return std::ranges::all_of(text, [](char c) { return c >= 0x20 && c != '"' && c != '\\'; });
}

void AppendEscape(std::string& text, char character)
{
    constexpr char Digits[] = "0123456789abcdef";
    if (character == '"' || character == '\\')
        (text += '\\') += character;
    else
        ((text += "\\u00") += Digits[character >> 4]) += Digits[character & 15];
}

} // namespace

void JsonTextWriter::BeginValue(std::string_view key) const
{
    Separate();
    AppendText(key);
    m_text += ':';
}

void JsonTextWriter::AppendText(std::string_view text) const
{
    if (IsPlain(text)) {
        ((m_text += '"') += text) += '"';
        return;
    }
    // One invalid byte would make the whole document unreadable.
    if (!QUtf8StringView(text).isValidUtf8())
        return AppendText(QString::fromUtf8(text).toStdString());
    m_text += '"';
    while (!text.empty()) {
        const auto plain = std::size_t(std::ranges::find_if(text, NeedsEscape) - text.begin());
        m_text += text.substr(0, plain);
        if (plain < text.size())
            AppendEscape(m_text, text[plain]);
        text.remove_prefix(std::min(plain + 1, text.size()));
    }
    m_text += '"';
}

void JsonTextWriter::AppendNumber(const char* key, double number) const
{
    if (!std::isfinite(number)) {
        Require(m_nonFinite == AsNull, "工程字段必须为有限数值：" + std::string(key));
        m_text += "null";
        return;
    }
    char digits[32];
    m_text.append(digits, std::to_chars(digits, digits + sizeof digits, number).ptr);
}

void JsonTextWriter::operator()(const char* key, std::string_view text) const
{
    BeginValue(key);
    AppendText(text);
}

void JsonTextWriter::operator()(const char* key, double number) const
{
    BeginValue(key);
    AppendNumber(key, number);
}

void JsonTextWriter::AppendArray(const char*, std::span<const std::string> texts) const
{
    m_text += '[';
    for (const std::string& text : texts) {
        Separate();
        AppendText(text);
    }
    m_text += ']';
}

void JsonTextWriter::AppendArray(const char* key, std::span<const double> numbers) const
{
    m_text += '[';
    for (const double number : numbers) {
        Separate();
        AppendNumber(key, number);
    }
    m_text += ']';
}

} // namespace JqIO::Gnss
