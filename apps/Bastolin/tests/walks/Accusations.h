#pragma once

#include "KnownPointsWeek.h"

#include <QRegularExpression>

namespace JqTest {

/// What a point's values became on the way from the client's list into the program.
struct Slip {
    std::string name; // empty: none
    SurveyedGround::Triple values{};
};

inline bool IsNamed(const QString& text, const std::string& name)
{
    return text.contains(QRegularExpression(QString(name.c_str()) + "(?!\\d)"));
}

/// What says that known points differ, not that the parameters are weak far from them or that a
/// point holds nothing.
inline QString Accusing(const QString& doubts)
{
    QString sentences;
    for (const QString& sentence : doubts.split(QRegularExpression("[。\n]")))
        if (!sentence.contains("那一带") && !sentence.contains("不参与约束"))
            sentences += sentence + '\n';
    return sentences;
}

inline std::vector<std::string> AccusedBy(const QString& doubts,
                                          const std::vector<KnownPointsWeek::Known>& known)
{
    std::vector<std::string> names;
    for (const auto& point : known)
        if (IsNamed(Accusing(doubts), point.name))
            names.push_back(point.name);
    return names;
}

/// A sentence speaks of the value, of this point or of all, and of no smaller size.
inline bool IsSaidToBeUnchecked(const QString& statements, const Slip& slip,
                                const SurveyedGround::Triple& listed)
{
    const auto away = [&](std::size_t i) { return std::abs(slip.values[i] - listed[i]); };
    const double plane = std::max(away(0), away(1)), height = away(2);
    return std::ranges::any_of(
        statements.split('\n', Qt::SkipEmptyParts), [&](const QString& line) {
            const auto size = QRegularExpression("不到 ([\\d.]+) m").match(line);
            const double slipped = line.contains("高程") ? height : plane;
            return slipped > 0 && (IsNamed(line, slip.name) || !IsNamed(line, "P\\d+")) &&
                   (!size.hasMatch() || slipped < size.captured(1).toDouble() + 0.01);
        });
}

/// A day on which one known value may arrive wrongly.
class MistypedWeek : public Walk {
protected:
    Slip anySlip(const SurveyedGround& ground, const std::vector<KnownPointsWeek::Known>& known)
    {
        const auto& point = known[pick(known.size())];
        Slip slip{.name = point.name, .values = ground.listed(point.name)};
        const int kind = int(pick(10));
        const std::size_t axis = !point.plane ? 2 : pick(point.height ? 3 : 2);
        if (kind == 0 && point.plane) {
            note("X、Y 颠倒");
            std::swap(slip.values[0], slip.values[1]);
        } else if (kind == 1) {
            auto other = SimulatedNetwork::Name(int(pick(8)));
            if (other == point.name)
                other = "P9";
            note(QString("用了 %1 的值").arg(other.c_str()));
            slip.values = ground.listed(other);
        } else if (kind < 4) {
            exchangeDigits(slip.values[axis]);
        } else {
            const double size = any(std::array{0.1, 0.2, 0.3, 0.5, 1., 2., 5., 10., 50., 100.});
            slip.values[axis] += oneIn(2) ? size : -size;
        }
        note(QString("%1 %2").arg(slip.name.c_str(), QStringList{"X", "Y", "H"}[qsizetype(axis)]));
        return slip;
    }

private:
    void exchangeDigits(double& value)
    {
        QString text = QString::number(value, 'f', 3);
        std::vector<qsizetype> places; // that differ from the next
        for (qsizetype i = 0; i + 3 < text.size(); ++i)
            if (text[i].isDigit() && text[i + 1].isDigit() && text[i] != text[i + 1])
                places.push_back(i);
        if (places.empty())
            return void(value += 10);
        const auto at = places[pick(places.size())];
        std::swap(text[at], text[at + 1]);
        note(text);
        value = text.toDouble();
    }
};

} // namespace JqTest
