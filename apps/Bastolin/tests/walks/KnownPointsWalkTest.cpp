#include "KnownPointsJob.h"

using namespace JqTest;

namespace {

bool IsNamed(const QString& text, const std::string& name)
{
    return text.contains(QRegularExpression(QString(name.c_str()) + "(?!\\d)"));
}

class Week : public Walk {
protected:
    using Distances = std::map<std::string, double>;

    explicit Week(unsigned number, bool hasClientFile) : week(number, hasClientFile) {}

    static double Worst(const Distances& distances)
    {
        return distances.empty() ? 0 : std::ranges::max(distances | std::views::values);
    }
    void tell(const KnownPointsJob& job, const char* when, const Distances& distances)
    {
        note(QString("\n    %1与真值差 %2 m").arg(when).arg(Worst(distances), 0, 'f', 3));
        if (!job.outcome.doubts.isEmpty())
            note("\n    提醒：" + job.outcome.doubts);
        if (!job.outcome.statements.isEmpty())
            note("\n    说明：" + job.outcome.statements);
    }
    void expectSmall(const std::string& what, const Distances& distances, double limit = Limit)
    {
        for (const auto& [name, distance] : distances)
            expectNear(what + ' ' + name, distance, 0, limit);
    }
    /// Right values give a right plane, far from them too unless the window says so.
    void expectPlane(const KnownPointsJob& job)
    {
        if (job.outcome.doubts.isEmpty())
            expectSmall("X、Y", job.errors(2), 0.3);
    }
    /// What says that known points differ, not that the parameters are weak far from them.
    static QString accusing(const QString& doubts)
    {
        QString sentences;
        for (const QString& sentence : doubts.split(QRegularExpression("[。\n]")))
            if (!sentence.contains("那一带"))
                sentences += sentence + '\n';
        return sentences;
    }
    std::vector<std::string> accusedBy(const QString& doubts) const
    {
        std::vector<std::string> names;
        for (const auto& point : week.known)
            if (IsNamed(accusing(doubts), point.name))
                names.push_back(point.name);
        return names;
    }
    void check() override {}

    static constexpr double Limit = 0.05;
    const KnownPointsWeek week;
};

/// All that is known is right.
class RightWeek : public Week {
public:
    explicit RightWeek(unsigned number, bool hasClientFile = false) : Week(number, hasClientFile)
    {
        step("已知点全对", [this] {
            KnownPointsJob job(week, {});
            job.take(0);
            const auto errors = job.errors();
            tell(job, "", errors);
            note(QString::fromStdString(job.road()));
            EXPECT_FALSE(errors.empty());
            expectPlane(job);
            const bool isSilent = job.outcome.doubts.isEmpty() && job.outcome.statements.isEmpty();
            if (isSilent && !week.isBent)
                expectSmall("未提示", errors);
            EXPECT_TRUE(job.outcome.doubts.isEmpty() || Worst(errors) > Limit) << "false alarm";
            EXPECT_TRUE(accusedBy(job.outcome.doubts).empty() || !week.fileHeightModel);
        });
    }
};

/// One value of the list arrives wrongly.
class WrongWeek : public Week {
public:
    explicit WrongWeek(unsigned number, bool hasClientFile = false) : Week(number, hasClientFile)
    {
        step("一个已知值有错", [this] { work(); });
    }

private:
    void work()
    {
        {
            KnownPointsJob job(week, anySlip());
            job.take(0);
            judge(job, "有错时");
            const auto accused = accusedBy(job.outcome.doubts);
            EXPECT_TRUE(accused.empty() || std::ranges::count(accused, job.slip.name))
                << "right points alone are accused";
            if (!accused.empty())
                follow(job, accused);
            note(QString::fromStdString(job.road()));
        }
        compareWithRightValues();
    }

    /// One is left out, in the way that the window advises; several are looked up again.
    void follow(KnownPointsJob& job, const std::vector<std::string>& accused)
    {
        const QString doubts = accusing(job.outcome.doubts);
        const bool isAlone = accused.size() == 1;
        if (!isAlone)
            job.correct();
        else if (doubts.contains("X、Y"))
            job.untick(accused[0], true);
        if (isAlone && doubts.contains("高程")) {
            if (doubts.contains("取消勾选"))
                job.untick(accused[0], false);
            else
                job.clearHeight(accused[0]);
        }
        job.compute();
        judge(job, isAlone ? "舍去后" : "改正后");
        expectPlane(job);
        const bool fitsNoPlane = week.isBent && Worst(job.errors()) > Limit;
        EXPECT_TRUE(fitsNoPlane || accusedBy(job.outcome.doubts).empty()) << "once more";
    }

    void judge(const KnownPointsJob& job, const char* when)
    {
        const auto errors = job.errors();
        tell(job, when, errors);
        if (!job.outcome.doubts.isEmpty() || isSaidToBeUnchecked(job.outcome.statements, job.slip))
            return;
        if (Worst(errors) < Limit)
            return expectSmall(when, errors);
        unexplained[when] = Worst(errors);
    }
    /// Known points don't give everything: the same week with right values tells what they can.
    void compareWithRightValues()
    {
        if (unexplained.empty())
            return;
        KnownPointsJob right(week, {});
        right.take(0);
        const auto errors = right.errors();
        tell(right, "全对时", errors);
        for (const auto& [when, error] : unexplained)
            expectNear(when, error, 0, Worst(errors) + Limit);
    }

    /// A sentence speaks of the value, of this point or of all, and of no smaller size.
    bool isSaidToBeUnchecked(const QString& statements, const Slip& slip) const
    {
        const auto listed = week.ground().listed(slip.name);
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

    Slip anySlip()
    {
        const auto& point = week.known[pick(week.known.size())];
        const SurveyedGround ground = week.ground();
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
    void exchangeDigits(double& value)
    {
        QString text = QString::number(value, 'f', 3);
        std::vector<qsizetype> places; // that differ from the next
        for (qsizetype i = 0; i + 3 < text.size(); ++i)
            if (text[i].isDigit() && text[i + 1].isDigit() && text[i] != text[i + 1])
                places.push_back(i);
        if (!places.empty()) {
            const auto at = places[pick(places.size())];
            std::swap(text[at], text[at + 1]);
        }
        note(text);
        value = text.toDouble();
    }

    std::map<std::string, double> unexplained; // by when it was exported
};

TEST(KnownPointsWalk, RightValuesAreNotDoubted)
{
    TakeWalks<RightWeek>({.walks = 4, .steps = 1});
}

TEST(KnownPointsWalk, OneWrongValueIsNamedOrSaidToBeUnchecked)
{
    TakeWalks<WrongWeek>({.walks = 5, .steps = 1, .firstDay = 42});
}

/// The parameters are the client's, and nothing known may hold the network.
template <class ItsWeek>
std::unique_ptr<Walk> WithClientFile(unsigned number)
{
    return std::make_unique<ItsWeek>(number, true);
}

TEST(KnownPointsWalk, RightValuesAreNotDoubtedBesideAClientsFile)
{
    TakeWalks(WithClientFile<RightWeek>, {.walks = 4, .steps = 1});
}

TEST(KnownPointsWalk, OneWrongValueBesideAClientsFileIsNamedOrSaidToBeUnchecked)
{
    TakeWalks(WithClientFile<WrongWeek>, {.walks = 5, .steps = 1});
}

} // namespace
