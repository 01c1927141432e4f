#pragma once

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "coordinates/CoordinatePage.h"
#include "coordinates/ParameterFileController.h"
#include "coordinates/T47ParameterWorkflow.h"

#include <QComboBox>
#include <QLineEdit>
#include <gtest/gtest.h>

#include <map>
#include <random>

namespace JqTest {

/// Takes a coordinate window through its steps in many orders. After each step, what the window
/// converts, shows or saves must be what a fresh window gives for the same model, meridian and
/// height, or it must refuse.
class ParameterRoads {
public:
    struct Step {
        std::string name;
        std::function<void(QWidget& window)> take;
    };
    using Open = std::function<std::unique_ptr<QWidget>()>;

    ParameterRoads(Open open, ModalAnswers& answers) : m_open(std::move(open)), m_answers(answers)
    {
        add("四参", [](QWidget& window) { selectEntry(window, "转换模型:", "四参"); });
        add("七参", [](QWidget& window) { selectEntry(window, "转换模型:", "七参"); });
        add("标准2000", [](QWidget& window) { selectEntry(window, "转换模型:", "标准2000"); });
        add("四参 固定差", [](QWidget& window) {
            selectEntry(window, "转换模型:", "四参");
            selectEntry(window, "高程拟合:", "固定差");
        });
        for (const char* meridian : {"117:00:00.00000E", "118:00:00.00000E"})
            add(meridian, [meridian](QWidget& window) { setMeridian(window, meridian); });
        for (const char* height : {"0.0000", "500", ""})
            add(std::string("投影面高 ") + height, [height](QWidget& window) {
                editor<QLineEdit>(panel(window), "投影面高:")->setText(height);
            });
        add("控制点", [this](QWidget& window) { importControlPoints(window); });
        add("参数计算", [](QWidget& window) { trigger(window, "参数计算"); });
        add("导入参数", [this](QWidget& window) { importWith(window, "导入参数", m_setPath); });
    }

    void add(std::string name, std::function<void(QWidget& window)> take)
    {
        m_steps.push_back({std::move(name), std::move(take)});
    }

    void walk()
    {
        m_setPath = m_folder.path("seven.T47");
        {
            const auto window = calculated({T47Method::SevenParameter, 0, "117:00:00.00000E", 0});
            importWith(*window, "参数另存为", m_setPath);
        }
        const auto window = m_open();
        importPoint(*window);
        for (const Step& first : m_steps) {
            for (const Step& second : m_steps) {
                take(*window, first);
                take(*window, second);
            }
        }
        std::mt19937 random(30);
        for (int i = 0; i < 100; ++i)
            take(*window, m_steps[random() % m_steps.size()]);
        // Neither of the two answers may be the only one.
        EXPECT_GT(m_converted, 50);
        EXPECT_GT(m_refused, 50);
    }

    static RoVuzizUi::CoordinatePage& page(const QWidget& window)
    {
        return *window.findChild<RoVuzizUi::CoordinatePage*>();
    }
    static RoVuzizUi::ParameterPanel& panel(const QWidget& window)
    {
        return page(window).context().panel;
    }
    static void setMeridian(const QWidget& window, const QString& text)
    {
        editor<QLineEdit>(panel(window), "中央子午线:")->setText(text);
    }
    void importWith(const QWidget& window, const QString& command, const QString& path)
    {
        m_answers.choose(path);
        trigger(window, command);
    }

private:
    using T47Method = JqDomain::T47CalculationMethod;
    using Point = JqDomain::UCoordinatePoint;
    /// Model, height fit, meridian and height.
    using Shown = std::tuple<T47Method, int, std::string, double>;

    static Shown shownBy(const QWidget& window)
    {
        const auto& shown = panel(window);
        const bool four = shown.method() == T47Method::FourParameter;
        return {shown.method(), four ? shown.heightFittingType() : 0, shown.centralMeridianText(),
                shown.projectionHeight()};
    }

    void importControlPoints(const QWidget& window)
    {
        importWith(window, "导入控制点对", SamplePath("Pelorin/控制点对.csv"));
    }

    /// The sample's first point to convert.
    void importPoint(const QWidget& window)
    {
        importWith(window, "导入计算点",
                   m_folder.write("p.csv", "D1,31.841061170,117.248793776,88.6122"));
    }

    std::unique_ptr<QWidget> calculated(const Shown& shown)
    {
        const auto& [method, fit, meridian, height] = shown;
        auto window = m_open();
        auto& fields = panel(*window);
        fields.setMethod(method);
        editor<QComboBox>(fields, "高程拟合:")->setCurrentIndex(fit);
        importControlPoints(*window);
        fields.setCentralMeridianText(meridian);
        fields.setProjectionHeight(height);
        trigger(*window, "参数计算");
        return window;
    }

    const Point& expected(const Shown& shown)
    {
        auto& known = m_expected[shown];
        if (!known) {
            const auto window = calculated(shown);
            importPoint(*window);
            trigger(*window, "坐标计算");
            known = result(*window);
            EXPECT_TRUE(known);
        }
        return *known;
    }

    static std::optional<Point> result(const QWidget& window)
    {
        const auto& table = page(window).conversionPage().table();
        if (!table.hasText(0, 4, 3))
            return {};
        const auto number = [&](int column) { return std::stod(table.text(0, column)); };
        return Point{number(4), number(5), number(6)};
    }

    void expectRight(const QWidget& window, const Point& point)
    {
        const Point& right = expected(shownBy(window));
        EXPECT_NEAR(point.x, right.x, 0.001);
        EXPECT_NEAR(point.y, right.y, 0.001);
        EXPECT_NEAR(point.z, right.z, 0.001);
    }

    void take(QWidget& window, const Step& step)
    {
        m_road = m_road.substr(m_road.size() > 200 ? m_road.size() - 200 : 0) + " > " + step.name;
        SCOPED_TRACE(m_road);
        auto& log = page(window).context().log;
        step.take(window);
        if (const auto old = result(window))
            expectRight(window, *old);

        page(window).tabs().setCurrentWidget(&page(window).conversionPage());
        log.clear();
        trigger(window, "坐标计算");
        const auto converted = result(window);
        EXPECT_EQ(action(window, "参数另存为")->isEnabled(), converted.has_value());
        if (!converted) {
            ++m_refused;
            EXPECT_TRUE(log.toPlainText().contains("请")) << log.toPlainText().toStdString();
            return;
        }
        ++m_converted;
        expectRight(window, *converted);

        using Workflow = JqWorkflow::T47ParameterWorkflow;
        page(window).applyParametersToProject();
        const auto saved =
            Workflow::LoadParameterFile(RoVuzizUi::DefaultT47ParameterFilePath().toStdString());
        const auto again = Workflow::Transform(
            {.parameters = saved.parameters, .point = {31.841061170, 117.248793776, 88.6122}});
        EXPECT_TRUE(again.success) << again.message;
        expectRight(window, {again.x, again.y, again.z});
    }

    Open m_open;
    ModalAnswers& m_answers;
    TempFolder m_folder;
    QString m_setPath;
    std::vector<Step> m_steps;
    std::map<Shown, std::optional<Point>> m_expected;
    std::string m_road;
    int m_converted = 0;
    int m_refused = 0;
};

} // namespace JqTest
