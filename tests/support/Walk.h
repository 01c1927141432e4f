#pragma once

#include <QString>

#include <functional>
#include <memory>
#include <random>
#include <source_location>
#include <string>
#include <type_traits>
#include <vector>

class QAbstractButton;
class QMessageBox;

namespace JqTest {

class ModalAnswers;

/// A made-up working day: ordinary steps in random order, and after each a look at everything that
/// the program then shows, beside a truth that the day computes by itself.
///
///     class HeightDay : public Walk {
///     public:
///         explicit HeightDay(unsigned day)
///         {
///             step("输入斜距", [this] { slope->setValue(any(std::array{50., 100.})); });
///             step("计算", 3, [this] { press(dialog, "计算"); });
///         }
///         void check() override { expectNear("高差", difference->value(), truth(), 0.001); }
///     };
///
///     TEST(HeightDay, ShowsTrueHeights) { TakeWalks<HeightDay>({.walks = 20, .steps = 12}); }
///
/// Whatever fails in GoogleTest's sense makes the walk a wrong one. A control that is disabled
/// ends its step, and nothing more: a user would go on elsewhere.
class Walk {
public:
    virtual ~Walk();

    /// The number decides which step is taken, and all that `pick` answers within it.
    void take(unsigned choice);
    /// Line by line what was done and asked.
    const std::string& road() const { return m_road; }
    int compared() const { return m_compared; }

protected:
    /// With `answers`, questions that no step expects are answered by `agreesTo`.
    explicit Walk(ModalAnswers* answers = nullptr);

    /// `weight`: how often people do this, beside the other steps.
    void step(std::string name, int weight, std::function<void()> work);
    void step(std::string name, std::function<void()> work)
    {
        step(std::move(name), 1, std::move(work));
    }
    virtual void check() = 0;
    /// Mostly yes.
    virtual bool agreesTo(const QString& question);
    /// Runs a command that must ask just when something is at stake. Whether it went on.
    bool goesOn(bool isAtStake, const std::function<void()>& command,
                std::source_location place = std::source_location::current());

    std::size_t pick(std::size_t count) { return m_random() % count; }
    bool oneIn(int count) { return pick(count) == 0; }
    /// One of the items; texts and numbers are noted.
    template <class Items>
    auto any(const Items& items)
    {
        const auto item = std::data(items)[pick(std::size(items))];
        using Item = std::remove_cv_t<decltype(item)>;
        if constexpr (std::is_same_v<Item, std::string>)
            note(QString::fromStdString(item));
        else if constexpr (std::is_arithmetic_v<Item>)
            note(QString::number(item, 'g', 12));
        else if constexpr (std::is_convertible_v<Item, QString>)
            note(item);
        return item;
    }
    /// What the step's name doesn't say, for whoever reads the road. A path is noted by its name.
    void note(const QString& text);
    /// Notes a command's answer: its error, or nothing when it did its work.
    bool done(const std::string& error);

    void expectNear(const std::string& what, double shown, double truth, double tolerance,
                    std::source_location place = std::source_location::current());

private:
    struct Step {
        std::string name;
        std::function<void()> work;
        int weight;
    };
    void tellQuestions();
    QAbstractButton* answerTo(QMessageBox& box);

    ModalAnswers* m_answers;
    std::vector<Step> m_steps;
    std::mt19937 m_random;
    std::string m_road;
    qsizetype m_boxesTold = 0;
    int m_weights = 0;
    int m_compared = 0;
    bool m_asked = false, m_agreed = false;
};

struct WalkPlan {
    int walks = 10;
    int steps = 12;
    unsigned firstDay = 1; // from where the walks notice most of the faults that were tried
};

/// Each day begins with its number, from which it may draw its own circumstances; the same number
/// is the same day. A wrong walk is shortened to the fewest steps that still fail at the same
/// place, and each place is reported once. JQ_WALKS, JQ_STEPS and JQ_SEED, the first day's number,
/// override the plan; a single walk is told even when all was right, and with JQ_TELL each.
void TakeWalks(const std::function<std::unique_ptr<Walk>(unsigned day)>& begin, WalkPlan plan = {});

template <class Day>
void TakeWalks(WalkPlan plan = {})
{
    TakeWalks([](unsigned day) { return std::make_unique<Day>(day); }, plan);
}

} // namespace JqTest
