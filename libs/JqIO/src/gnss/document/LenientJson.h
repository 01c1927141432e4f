#pragma once

#include "Errors.h"
#include "gnss/GnssValues.h"

#include <QJsonArray>
#include <QJsonObject>

#include <cmath>
#include <span>
#include <string>
#include <vector>

namespace JqIO::Gnss {

QJsonArray StringListToJson(const std::vector<std::string>& texts);

/// Anything but an array is an empty list; an element that is no string is an empty text.
std::vector<std::string> StringListFromJson(const QJsonValue& value);

QJsonArray NumbersToJson(std::span<const double> numbers);

/// The array's first numbers; throws `invalidText` unless all of them are finite.
template <std::size_t Size>
std::array<double, Size> FiniteNumbers(const QJsonArray& array, const char* invalidText)
{
    std::array<double, Size> numbers{};
    for (std::size_t i = 0; i < Size; ++i) {
        numbers[i] = array[qsizetype(i)].toDouble(NAN);
        Require(std::isfinite(numbers[i]), invalidText);
    }
    return numbers;
}

/// Exactly three finite numbers, or it throws.
JqDomain::Gnss::Triple ReadCoordinateTriple(const QJsonValue& value);

template <class Record, class ToJson>
QJsonArray RecordsToJson(const std::vector<Record>& records, ToJson toJson)
{
    QJsonArray array;
    for (const Record& record : records)
        array.append(toJson(record));
    return array;
}

/// Anything but an array has no elements; an element that is no object counts as an empty one.
template <class Record, class FromJson>
void AppendRecordsFromJson(const QJsonValue& value, std::vector<Record>& records, FromJson fromJson)
{
    const QJsonArray array = value.toArray();
    for (const auto& element : array)
        records.push_back(fromJson(element.toObject()));
}

/// A record lists its plain members once, as calls `member("key", record.field)` in a function
/// template. Given a MemberReader that function reads them, given a JsonTextWriter it writes them
/// to a text, and given a MemberWriter to an object for the worker. Keys listed alphabetically are
/// written fastest there, since QJsonObject keeps them sorted.
class MemberWriter {
public:
    explicit MemberWriter(QJsonObject& object) : m_object(object) {}

    void operator()(const char* key, const std::string& text) const;
    void operator()(const char* key, double number) const;
    void operator()(const char* key, int number) const;
    void operator()(const char* key, bool flag) const;
    void operator()(const char* key, const std::vector<std::string>& texts) const;
    void operator()(const char* key, std::span<const double> numbers) const;

    /// `write` gets a writer for the nested object.
    void Object(const char* key, const auto& write) const
    {
        m_object.insert(QLatin1String(key), Written(write));
    }

    /// An array with an object for each record.
    void Records(const char* key, const auto& records, const auto& writeRecord) const
    {
        QJsonArray array;
        for (const auto& record : records)
            array.append(Written([&](const MemberWriter& member) { writeRecord(member, record); }));
        m_object.insert(QLatin1String(key), array);
    }

    /// An array of arrays of numbers.
    void Rows(const char* key, const auto& rows) const
    {
        m_object.insert(QLatin1String(key), RecordsToJson(rows, NumbersToJson));
    }

    /// The object that `write` fills.
    static QJsonObject Written(const auto& write)
    {
        QJsonObject object;
        write(MemberWriter(object));
        return object;
    }

private:
    QJsonObject& m_object;
};

/// A member that is missing or of another type reads as empty, 0 or false.
class MemberReader {
public:
    explicit MemberReader(const QJsonObject& object) : m_object(object) {}

    void operator()(const char* key, std::string& text) const;
    void operator()(const char* key, double& number) const;
    void operator()(const char* key, int& number) const;
    void operator()(const char* key, bool& flag) const;
    void operator()(const char* key, std::vector<std::string>& texts) const;

private:
    const QJsonObject& m_object;
};

} // namespace JqIO::Gnss
