#include "Walk.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"

#include <gtest/gtest-spi.h>
#include <gtest/gtest.h>

#include <csignal>
#include <iostream>
#include <map>
#include <unistd.h>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>
#endif

namespace JqTest {
namespace {

using Road = std::vector<unsigned>;
using Begin = std::function<std::unique_ptr<Walk>(unsigned day)>;

struct Outcome {
    std::string place; // of the first failure; empty when all was right
    std::string message;
    std::string road;
    std::size_t steps = 0; // that were taken, up to the first failure
    int compared = 0;
};

// What a crash or a hang leaves to be read.
constexpr unsigned HangSeconds = 900;
std::string walking;

void TellWhereItEnded()
{
    const auto ignored = write(STDERR_FILENO, walking.data(), walking.size());
    static_cast<void>(ignored);
}

void EndHere(int signal)
{
    TellWhereItEnded();
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

void TellCrashes()
{
#ifdef __SANITIZE_ADDRESS__
    __sanitizer_set_death_callback(TellWhereItEnded);
#else
    for (const int signal : {SIGSEGV, SIGABRT, SIGFPE})
        std::signal(signal, EndHere);
#endif
    for (const int signal : {SIGALRM, SIGINT, SIGTERM})
        std::signal(signal, EndHere);
}

void Follow(const Begin& begin, unsigned day, const Road& road, Outcome& outcome,
            const testing::TestPartResultArray& failures)
{
    walking = "\nThe walk of day " + std::to_string(day) + " ended here:";
    try {
        const auto walk = begin(day);
        for (std::size_t i = 0; i < road.size() && failures.size() == 0; ++i) {
            alarm(HangSeconds);
            ++outcome.steps;
            walk->take(road[i]);
            outcome.road = walk->road();
        }
        outcome.compared = walk->compared();
    } catch (const std::exception& error) {
        ADD_FAILURE() << error.what();
    }
}

Outcome Follow(const Begin& begin, unsigned day, const Road& road)
{
    Outcome outcome;
    testing::TestPartResultArray failures;
    {
        using Reporter = testing::ScopedFakeTestPartResultReporter;
        const Reporter reporter(Reporter::INTERCEPT_ALL_THREADS, &failures);
        Follow(begin, day, road, outcome, failures);
    }
    if (failures.size() > 0) {
        const auto& first = failures.GetTestPartResult(0);
        outcome.place = std::string(first.file_name() ? first.file_name() : "") + ':' +
                        std::to_string(first.line_number());
        outcome.message = first.message();
    }
    return outcome;
}

/// Leaves out, from the end, each step without which the walk still fails at the same place.
Outcome Shortened(const Begin& begin, unsigned day, Road road, Outcome outcome)
{
    for (bool shorter = true; shorter;) {
        shorter = false;
        road.resize(outcome.steps);
        for (std::size_t i = road.size(); i-- > 0;) {
            Road fewer = road;
            fewer.erase(fewer.begin() + long(i));
            if (Outcome again = Follow(begin, day, fewer); again.place == outcome.place) {
                road = std::move(fewer);
                outcome = std::move(again);
                shorter = true;
            }
        }
    }
    return outcome;
}

int Setting(const char* name, int otherwise)
{
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : otherwise;
}

} // namespace

Walk::Walk(ModalAnswers* answers) : m_answers(answers) {}

Walk::~Walk() = default;

void Walk::step(std::string name, int weight, std::function<void()> work)
{
    m_steps.push_back({std::move(name), std::move(work), weight});
    m_weights += weight;
}

void Walk::take(unsigned choice)
{
    if (m_answers)
        m_answers->answerRest([this](QMessageBox& box) { return answerTo(box); });
    m_random.seed(choice);
    auto left = int(pick(m_weights));
    auto step = m_steps.begin();
    while ((left -= step->weight) >= 0)
        ++step;
    m_road += "\n  " + step->name;
    walking += "\n  " + step->name;
    try {
        try {
            step->work();
        } catch (const DisabledControl&) {
            note("(disabled)");
        }
        tellQuestions();
        check();
    } catch (const std::exception& error) {
        ADD_FAILURE() << error.what();
    }
    tellQuestions();
}

bool Walk::agreesTo(const QString&)
{
    return !oneIn(5);
}

bool Walk::goesOn(bool isAtStake, const std::function<void()>& command, std::source_location place)
{
    m_asked = false;
    command();
    if (m_asked != isAtStake)
        ADD_FAILURE_AT(place.file_name(), int(place.line()))
            << (m_asked ? "A question where nothing is at stake" : "A loss without a question");
    return !m_asked || m_agreed;
}

void Walk::note(const QString& text)
{
    if (!text.isEmpty())
        m_road += ' ' + (text.startsWith('/') ? text.section('/', -1) : text).toStdString();
}

bool Walk::done(const std::string& error)
{
    note(QString::fromStdString(error));
    return error.empty();
}

void Walk::tellQuestions()
{
    if (!m_answers)
        return;
    m_answers->forgetUnopened(); // by a step that was refused
    for (; m_boxesTold < m_answers->boxes().size(); ++m_boxesTold)
        m_road += "\n      “" + m_answers->boxes()[m_boxesTold].text.toStdString() + "”";
}

QAbstractButton* Walk::answerTo(QMessageBox& box)
{
    const bool agrees = agreesTo(box.text());
    m_asked = true;
    m_agreed = agrees;
    QAbstractButton* chosen = nullptr;
    for (auto* button : box.buttons()) {
        const auto role = box.buttonRole(button);
        const bool positive = role == QMessageBox::YesRole || role == QMessageBox::AcceptRole;
        if (!chosen || (positive == agrees && role != QMessageBox::RejectRole))
            chosen = button;
    }
    note("[" + chosen->text() + "]");
    return chosen;
}

void Walk::expectNear(const std::string& what, double shown, double truth, double tolerance,
                      std::source_location place)
{
    ++m_compared;
    if (!(std::abs(shown - truth) <= tolerance))
        ADD_FAILURE_AT(place.file_name(), int(place.line()))
            << what << ": " << QString::number(shown, 'f', 4).toStdString() << " instead of "
            << QString::number(truth, 'f', 4).toStdString();
}

void TakeWalks(const Begin& begin, WalkPlan plan)
{
    const int walks = Setting("JQ_WALKS", plan.walks);
    const int steps = Setting("JQ_STEPS", plan.steps);
    const auto firstDay = unsigned(Setting("JQ_SEED", int(plan.firstDay)));
    TellCrashes();
    std::map<std::string, std::string> wrong; // the days, by the place
    int compared = 0;
    for (unsigned day = firstDay; day < firstDay + unsigned(walks); ++day) {
        std::mt19937 random(day);
        Road road(steps);
        std::ranges::generate(road, std::ref(random));
        const Outcome outcome = Follow(begin, day, road);
        compared += outcome.compared;
        if (walks == 1 || qEnvironmentVariableIsSet("JQ_TELL"))
            std::cout << "Day " << day << ':' << outcome.road << '\n';
        if (outcome.place.empty())
            continue;
        std::string& days = wrong[outcome.place];
        if (days.empty()) {
            const Outcome shortest = Shortened(begin, day, road, outcome);
            ADD_FAILURE() << "Day " << day << ':' << shortest.road << "\n"
                          << shortest.message << "\n"
                          << shortest.place;
        }
        days += ' ' + std::to_string(day);
    }
    alarm(0);
    for (const auto& [place, days] : wrong)
        if (const auto count = std::ranges::count(days, ' '); count > 1)
            ADD_FAILURE() << count << " of " << walks << " walks failed at " << place
                          << ", on the days" << days;
    EXPECT_GT(compared, walks) << "The walks hardly compared anything";
    testing::Test::RecordProperty("compared", compared);
}

} // namespace JqTest
