#pragma once

#include <concepts>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace JqIO::Gnss {

/// Appends the members of one JSON object to a text, with the same calls as MemberWriter but
/// without a tree in between: that takes a tenth of the time. The text must begin with "{", and
/// whoever began an object ends it. Copies write to the same text.
class JsonTextWriter {
public:
    enum NonFinite { AsNull, Refused };

    explicit JsonTextWriter(std::string& text, NonFinite nonFinite = AsNull)
        : m_text(text), m_nonFinite(nonFinite)
    {
    }

    void operator()(const char* key, std::string_view text) const;
    void operator()(const char* key, const char* text) const
    {
        (*this)(key, std::string_view(text));
    }
    void operator()(const char* key, const std::string& text) const
    {
        (*this)(key, std::string_view(text));
    }
    void operator()(const char* key, double number) const;
    void operator()(const char* key, std::integral auto number) const
    {
        BeginValue(key);
        if constexpr (std::same_as<decltype(number), bool>)
            m_text += number ? "true" : "false";
        else
            m_text += std::to_string(number);
    }
    void operator()(const char* key, const std::vector<std::string>& texts) const
    {
        BeginValue(key);
        AppendArray(key, texts);
    }
    void operator()(const char* key, std::span<const double> numbers) const
    {
        BeginValue(key);
        AppendArray(key, numbers);
    }

    /// `write` gets a writer for the nested object.
    void Object(std::string_view key, const auto& write) const
    {
        BeginValue(key);
        m_text += '{';
        write(*this);
        m_text += '}';
    }

    /// An array with an object for each record.
    void Records(const char* key, const auto& records, const auto& writeRecord) const
    {
        BeginValue(key);
        m_text += '[';
        for (const auto& record : records) {
            Separate();
            m_text += '{';
            writeRecord(*this, record);
            m_text += '}';
        }
        m_text += ']';
    }

    /// An array of arrays, each of texts or of numbers.
    void Rows(const char* key, const auto& rows) const
    {
        BeginValue(key);
        m_text += '[';
        for (const auto& row : rows) {
            Separate();
            AppendArray(key, row);
        }
        m_text += ']';
    }

private:
    /// Every text that was written ends in a quotation mark, so the last character tells.
    void Separate() const
    {
        if (m_text.back() != '{' && m_text.back() != '[')
            m_text += ',';
    }
    void BeginValue(std::string_view key) const;
    void AppendText(std::string_view text) const;
    void AppendNumber(const char* key, double number) const;
    void AppendArray(const char* key, std::span<const std::string> texts) const;
    void AppendArray(const char* key, std::span<const double> numbers) const;

    std::string& m_text;
    NonFinite m_nonFinite;
};

} // namespace JqIO::Gnss
