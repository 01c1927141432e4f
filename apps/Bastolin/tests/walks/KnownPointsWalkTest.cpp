#include "KnownPointsJob.h"

using namespace JqTest;

namespace {

class Week : public MistypedWeek {
protected:
    using Distances = std::map<std::string, double>;

    explicit Week(unsigned number) : week(number) {}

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
    void check() override {}

    static constexpr double Limit = 0.05;
    const KnownPointsWeek week;
};

/// All that is known is right.
class RightWeek : public Week {
public:
    explicit RightWeek(unsigned number) : Week(number)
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
        });
    }
};

/// One value of the list arrives wrongly.
class WrongWeek : public Week {
public:
    explicit WrongWeek(unsigned number) : Week(number)
    {
        step("一个已知值有错", [this] { work(); });
    }

private:
    void work()
    {
        {
            KnownPointsJob job(week, anySlip(week.ground(), week.known));
            job.take(0);
            judge(job, "有错时");
            const auto accused = AccusedBy(job.outcome.doubts, week.known);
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
        const QString doubts = Accusing(job.outcome.doubts);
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
        EXPECT_TRUE(fitsNoPlane || AccusedBy(job.outcome.doubts, week.known).empty())
            << "once more";
    }

    void judge(const KnownPointsJob& job, const char* when)
    {
        const auto errors = job.errors();
        tell(job, when, errors);
        if (!job.outcome.doubts.isEmpty() ||
            IsSaidToBeUnchecked(job.outcome.statements, job.slip,
                                week.ground().listed(job.slip.name)))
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

} // namespace
