#pragma once

#include <string>
#include <string_view>
#include <vector>

// The text files of the road-design program HINTCAD, which come from Windows.
namespace JqIO {

/// GBK or UTF-8, as UTF-8 without carriage returns; empty when it can't be read. The path may hold
/// backslashes and be wrong in letter case.
std::string ReadLocalTextFile(const std::string& path);

/// The blank-separated values of a line, counted from 1. One that is absent is empty, or 0.
class Tokens {
public:
    explicit Tokens(std::string_view line);

    int count() const { return m_tokens.size(); }
    std::string_view text(int place) const { return place <= count() ? m_tokens[place - 1] : ""; }
    double number(int place) const;

private:
    std::vector<std::string_view> m_tokens;
};

/// A data file, read line by line after its header. It is empty unless the header holds the
/// keyword.
class HintcadLines {
public:
    HintcadLines(const std::string& path, std::string_view keyword);

    /// In capitals.
    const std::string& header() const { return m_header; }
    bool atEnd() const { return m_position >= m_text.size(); }

    /// Whether a line was asked for beyond the end; such a line is empty.
    bool ranOut() const { return m_ranOut; }
    std::string_view next();
    std::string_view nextNotBlank();
    void skip(double count);

private:
    std::string m_text;
    std::string m_header;
    std::size_t m_position = 0;
    bool m_ranOut = false;
};

} // namespace JqIO
