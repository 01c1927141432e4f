#include "gnss/document/LenientJson.h"

#include "Errors.h"

#include <cmath>

namespace JqIO::Gnss {

QJsonArray StringListToJson(const std::vector<std::string>& texts)
{
    return RecordsToJson(texts, QString::fromStdString);
}

std::vector<std::string> StringListFromJson(const QJsonValue& value)
{
    const QJsonArray array = value.toArray();
    std::vector<std::string> texts;
    texts.reserve(array.size());
    for (const auto& element : array)
        texts.push_back(element.toString().toStdString());
    return texts;
}

QJsonArray NumbersToJson(std::span<const double> numbers)
{
    QJsonArray array;
    for (const double number : numbers)
        array.append(number);
    return array;
}

JqDomain::Gnss::Triple ReadCoordinateTriple(const QJsonValue& value)
{
    const QJsonArray array = value.toArray();
    Require(array.size() == 3, "观测坐标字段不完整");
    return FiniteNumbers<3>(array, "观测坐标必须为有限数值");
}

void MemberWriter::operator()(const char* key, const std::string& text) const
{
    m_object.insert(QLatin1String(key), QString::fromStdString(text));
}

void MemberWriter::operator()(const char* key, double number) const
{
    m_object.insert(QLatin1String(key), number);
}

void MemberWriter::operator()(const char* key, int number) const
{
    m_object.insert(QLatin1String(key), number);
}

void MemberWriter::operator()(const char* key, bool flag) const
{
    m_object.insert(QLatin1String(key), flag);
}

void MemberWriter::operator()(const char* key, const std::vector<std::string>& texts) const
{
    m_object.insert(QLatin1String(key), StringListToJson(texts));
}

void MemberWriter::operator()(const char* key, std::span<const double> numbers) const
{
    m_object.insert(QLatin1String(key), NumbersToJson(numbers));
}

void MemberReader::operator()(const char* key, std::string& text) const
{
    text = m_object.value(QLatin1String(key)).toString().toStdString();
}

void MemberReader::operator()(const char* key, double& number) const
{
    number = m_object.value(QLatin1String(key)).toDouble();
}

void MemberReader::operator()(const char* key, int& number) const
{
    number = m_object.value(QLatin1String(key)).toInt();
}

void MemberReader::operator()(const char* key, bool& flag) const
{
    flag = m_object.value(QLatin1String(key)).toBool();
}

void MemberReader::operator()(const char* key, std::vector<std::string>& texts) const
{
    texts = StringListFromJson(m_object.value(QLatin1String(key)));
}

} // namespace JqIO::Gnss
