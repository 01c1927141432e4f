#include "SettingsFixture.h"
#include "gnss/quality/QualityStandards.h"

#include <QComboBox>
#include <QDoubleSpinBox>

using namespace JqTest;

namespace {

using ProjectSettings = SettingsFixture;

TEST_F(ProjectSettings, UntouchedNumbersKeepTheirDigitsAndTheResults)
{
    SimulatedNetwork network;
    network.project.configuredNetworkReferenceFactor = 1.23456;
    network.project.baselineCheckFixedError = 0.00125;
    open(network.project);
    adjust(AdjustmentMode::Free);
    const auto revision = controller.Revision();
    const QString title = window.windowTitle();
    inDialog("gnssProjectSettings", [](QDialog& dialog) { press(dialog, "确定"); });
    EXPECT_EQ(controller.Revision(), revision);

    inDialog("gnssProjectSettings", [](QDialog& dialog) {
        editor<QLineEdit>(dialog, "工程名称")->setText("  ");
        press(dialog, "确定");
    });
    EXPECT_EQ(state.project().name, "未命名控制网");
    EXPECT_TRUE(controller.HasCurrentResult(AdjustmentMode::Free));
    EXPECT_NE(window.windowTitle(), title);
}

TEST_F(ProjectSettings, AnotherStandardBringsItsDefaultGradeAndLimits)
{
    open();
    const auto& standard = JqAlgorithm::Gnss::QualityStandardCatalogue().back();
    const auto grade = std::ranges::find(standard.grades, standard.defaultGrade,
                                         &JqDomain::Gnss::QualityGradeChoice::code);
    inDialog("gnssProjectSettings", [&](QDialog& dialog) {
        EXPECT_EQ(editor<QComboBox>(dialog, "控制等级")->currentData(), "四等");
        selectEntry(dialog, "测量规范", ToQString(standard.name));
        const auto& limits = child<GnssDataTable>(dialog, "gnssGradeLimits");
        ASSERT_EQ(limits.rowCount(), std::ssize(grade->limits));
        for (const auto& limit : grade->limits)
            EXPECT_EQ(cell(limits, ToQString(limit.label), 1), limit.value);
        editor<QDoubleSpinBox>(dialog, "设置网参考因子")->setValue(7);
        editor<QDoubleSpinBox>(dialog, "固定误差")->setValue(0.005);
        editor<QDoubleSpinBox>(dialog, "比例误差")->setValue(2);
        press(dialog, "确定");
    });
    const auto& project = state.project();
    EXPECT_EQ(std::tie(project.qualityStandard, project.qualityGrade),
              std::tie(standard.code, standard.defaultGrade));
    EXPECT_EQ(std::tie(project.configuredNetworkReferenceFactor, project.baselineCheckFixedError,
                       project.baselineCheckProportionalErrorPpm),
              std::tuple(7, 0.005, 2));
}

TEST_F(ProjectSettings, ARefusalKeepsTheDialogOpen)
{
    SimulatedNetwork network;
    network.project.sourceEllipsoid.semiMajorAxis = 1;
    network.project.importedBaselines.clear();
    showUnsaved(network.project);
    inDialog("gnssProjectSettings", [](QDialog& dialog) {
        press(dialog, "确定");
        EXPECT_TRUE(dialog.isVisible());
    });
    EXPECT_EQ(answers.lastBox().text, "椭球长半轴必须在 6000000～7000000 米范围内");
}

} // namespace
