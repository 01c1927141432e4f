#include "drone/PosFields.h"

#include <QDate>
#include <QTime>

#include <cmath>

namespace JqIO {
namespace {

/// Takes pieces off the front of a text and remembers whether all required ones were there.
struct Scanner {
    QStringView rest;
    bool ok = true;

    bool Skip(QStringView anyOf)
    {
        if (rest.isEmpty() || !anyOf.contains(rest.front()))
            return false;
        rest = rest.sliced(1);
        return true;
    }

    void Expect(QStringView anyOf) { ok &= Skip(anyOf); }

    void SkipSpace() { rest = rest.trimmed(); }

    /// Whether a separator, perhaps between blanks, was there.
    bool SkipSeparator(QStringView anyOf)
    {
        SkipSpace();
        const bool found = Skip(anyOf);
        SkipSpace();
        return found;
    }

    bool AtDigit() const { return !rest.isEmpty() && rest.front() >= '0' && rest.front() <= '9'; }

    int Digits(int least, int most)
    {
        int value = 0, count = 0;
        for (; count < most && AtDigit(); ++count, rest = rest.sliced(1))
            value = value * 10 + (rest.front().unicode() - '0');
        ok &= count >= least;
        return value;
    }

    /// 0.25 for ".25"; 0 where no point follows.
    double Fraction()
    {
        if (!Skip(u"."))
            return 0;
        ok &= AtDigit();
        double digits = 0, scale = 1;
        while (AtDigit()) {
            const int digit = Digits(1, 1);
            if (scale < 1e15) { // both stay exact
                digits = digits * 10 + digit;
                scale *= 10;
            }
        }
        return digits / scale;
    }
};

struct Timestamp {
    QDate date;
    QTime time;
    double fraction = 0;
};

Timestamp ScanTimestamp(Scanner& scanner)
{
    const auto twoDigitsAfter = [&](QStringView separators) {
        scanner.Expect(separators);
        return scanner.Digits(2, 2);
    };
    const int year = scanner.Digits(4, 4);
    const int month = twoDigitsAfter(u"-/");
    const int day = twoDigitsAfter(u"-/");
    const int hour = twoDigitsAfter(u" ");
    const int minute = twoDigitsAfter(u":");
    const int second = twoDigitsAfter(u":");
    return {QDate(year, month, day), QTime(hour, minute, second), scanner.Fraction()};
}

} // namespace

qsizetype PosTimeLength(QStringView text)
{
    Scanner scanner{text};
    ScanTimestamp(scanner);
    return scanner.ok ? text.size() - scanner.rest.size() : 0;
}

std::optional<double> PosTimeToSeconds(QStringView text)
{
    static const QDate origin(2000, 1, 1);
    Scanner scanner{text};
    const auto [date, time, fraction] = ScanTimestamp(scanner);
    if (!scanner.ok || !scanner.rest.isEmpty() || !date.isValid() || !time.isValid())
        return std::nullopt;
    return double(origin.daysTo(date) * 86400 + time.msecsSinceStartOfDay() / 1000) + fraction;
}

std::optional<double> ParseHemisphereDms(QStringView text, bool isLatitude)
{
    Scanner scanner{text};
    bool negative = text.startsWith('-');
    scanner.Skip(u"+-");
    const int degrees = scanner.Digits(1, 3);
    scanner.ok &= scanner.SkipSeparator(u":°º");
    const int minutes = scanner.Digits(1, 2);
    scanner.ok &= scanner.SkipSeparator(u":′'");
    const int seconds = scanner.Digits(1, 2);
    const double fraction = scanner.Fraction();
    scanner.SkipSeparator(u":″\"");
    if (scanner.Skip(isLatitude ? u"Ss" : u"Ww"))
        negative = true;
    else
        scanner.Expect(isLatitude ? u"Nn" : u"Ee");

    const double value = degrees + minutes / 60.0 + (seconds + fraction) / 3600;
    if (!scanner.ok || !scanner.rest.isEmpty() || minutes > 59 || seconds > 59 ||
        value > (isLatitude ? 90 : 180))
        return std::nullopt;
    return negative ? -value : value;
}

} // namespace JqIO
