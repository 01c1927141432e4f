#include "EditorFixture.h"
#include "editors/GnssPropertyPanel.h"
#include "gnss/ProjectOnDisk.h"
#include "gnss/WithoutRtklib.h"
#include "gnss/store/AntennaLibraryFile.h"

#include <gmock/gmock.h>

using namespace JqDomain::Gnss;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

constexpr char Station[] = "gnssObservationStationEdit";
constexpr char Mode[] = "gnssObservationModeEdit";
constexpr char Maker[] = "gnssObservationManufacturerEdit";
constexpr char Antenna[] = "gnssObservationAntennaEdit";
constexpr char Method[] = "gnssObservationMethodEdit";
constexpr char Measured[] = "gnssObservationMeasuredHeightEdit";
constexpr char Height[] = "gnssObservationHeightEdit";
constexpr char Message[] = "gnssObservationEditMessage";
constexpr char Apply[] = "gnssObservationApply";

/// Static files A and B, and a kinematic one with the record points K1 and K2.
class ObservationEditors : public EditorFixture {
protected:
    ObservationEditors()
    {
        writeLibrary(0.1);
        context.controllers.findChild<DuVazuVa::GnssPropertyPanel*>()->useAntennaLibrary(
            folder.path("antennas.json"));
        for (double height = 1.234567; ObservationFile & each : files) {
            each.antenna = "ax 1";
            each.measurementMethod = "相位中心高";
            each.hasAntennaDelta = each.hasMeasuredHeight = true;
            each.antennaDelta[2] = each.measuredHeight = height++;
            for (ObservationOccupation& point : each.occupations)
                CopyAntennaHeights(point, each);
        }
    }

    void writeLibrary(double bottomToPhaseCenter)
    {
        const auto model = [](const char* maker, const char* name, double offset) {
            return AntennaModel{.name = name,
                                .manufacturer = maker,
                                .bottomToPhaseCenter = offset,
                                .slantRadius = 0.09};
        };
        JqIO::Gnss::SaveAntennaFile(
            folder.utf8Path("antennas.json"),
            {model("甲厂", "AX1", bottomToPhaseCenter), model("乙厂", "B7", 0.05)});
    }

    /// Without the check of an open, which would refuse the made-up caches.
    void load(const std::function<void(Project&)>& change = {})
    {
        open(Project());
        disk.emplace(files);
        Project project = disk->savedAndOpened();
        if (change)
            change(project);
        ASSERT_TRUE(controller.AcceptOpenedProject({.success = true, .project = project},
                                                   controller.Revision()));
        state.refresh();
    }

    void select(const QStringList& ids) { selection.selectObservations(ids, ids.first()); }
    const ObservationFile& file(std::size_t index) { return state.project().files.at(index); }
    std::string chosen(const QString& name)
    {
        return find<QComboBox>(name).currentText().toStdString();
    }

    static BaselineTask& taskOf(Project& project, const std::string& from, const std::string& to)
    {
        for (BaselineTask& task : project.tasks)
            if (task.from == from && task.to == to)
                return task;
        throw std::runtime_error("no task " + from + "-" + to);
    }

    void selectTask(const std::string& from, const std::string& to)
    {
        Project project = state.project();
        selection.selectItem(ToQString(taskOf(project, from, to).id), true);
    }

    std::vector<ObservationFile> files{JqTest::StaticFile("A"), JqTest::StaticFile("B"),
                                       JqTest::KinematicFile("K", 2)};
    std::optional<ProjectOnDisk> disk;
};

TEST_F(ObservationEditors, ARenameLeavesTheHeightsAlone)
{
    load();
    select({"A-file"});
    EXPECT_THAT(groups(), ElementsAre("观测属性", "PPK 基站坐标", "观测文件", "H/E/N 偏心",
                                      "卫星统计", "近似地心坐标", "关联导航"));
    EXPECT_EQ(chosen(Antenna), "AX1");
    EXPECT_FALSE(isEnabled(Apply));
    type(Station, " ");
    EXPECT_EQ(label(Message), "点号不能为空");
    EXPECT_FALSE(isEnabled(Apply));

    type(Station, " G01 ");
    push(Apply);
    EXPECT_EQ(file(0).station, "G01");
    EXPECT_EQ(file(0).antennaDelta[2], 1.234567);
    EXPECT_EQ(file(0).antennaSnapshot, "");
}

TEST_F(ObservationEditors, AKinematicFileSaysWhatItsSolutionLacks)
{
    load();
    const JqTest::WithoutRtklib bare;
    for (const QStringList& ids : {QStringList{"A-file"}, {"A-file", "B-file"}}) {
        select(ids);
        EXPECT_EQ(label(Message), "");
        choose(Mode, "动态");
        EXPECT_THAT(label(Message), HasSubstr("rtklib"));
        choose(Mode, "静态");
        EXPECT_EQ(label(Message), "");
    }
}

TEST_F(ObservationEditors, TheAntennaHeightIsPreviewedAndKeepsTheStoredAntenna)
{
    load();
    select({"A-file"});
    choose(Method, "底部高（杆高）");
    EXPECT_EQ(text(Height), "1.3346");
    push(Apply);
    EXPECT_EQ(file(0).measuredHeight, 1.234567);
    EXPECT_NEAR(file(0).antennaDelta[2], 1.334567, 1e-12);

    writeLibrary(0.25);
    select({"B-file"});
    choose(Method, "底部高（杆高）");
    EXPECT_EQ(text(Height), "2.4846") << "the library is read again";
    dropEdits();
    select({"A-file"});
    type(Measured, "2");
    EXPECT_EQ(text(Height), "2.1000") << "the file keeps the numbers that it was converted with";

    choose(Maker, "乙厂");
    EXPECT_EQ(label(Message), "请选择有换算参数的天线类型");
    choose(Antenna, "B7");
    EXPECT_EQ(text(Height), "2.0500");
    type(Measured, "两米");
    EXPECT_EQ(label(Message), "请填写有效的量高");
    EXPECT_EQ(text(Height), "");
}

TEST_F(ObservationEditors, AnUnreadableLibraryIsNamed)
{
    folder.write("antennas.json", "{");
    load();
    select({"A-file"});
    EXPECT_NE(label(Message), "");
    EXPECT_EQ(chosen(Maker), "");
}

TEST_F(ObservationEditors, AChangedProjectIsNotWrittenTo)
{
    load();
    const auto applyAfterAChange = [&](const QString& button) {
        const BaselineTask task = state.project().tasks.front();
        ASSERT_EQ(controller.SetTaskProcessingEnabled(task.id, !task.processingEnabled), "");
        const auto revision = controller.Revision();
        push(button);
        EXPECT_EQ(controller.Revision(), revision);
    };
    select({"A-file"});
    type(Station, "G01");
    applyAfterAChange(Apply);
    EXPECT_EQ(label(Message), "工程已变化，请重新选择观测后修改。");
    dropEdits();

    select({"A-file", "B-file"});
    type(Measured, "1");
    applyAfterAChange(Apply);
    EXPECT_EQ(label(Message), "工程或选择范围已变化，请重新选择观测后修改。");
    dropEdits();

    selectTask("A", "K1");
    type("gnssPpkPointName", "G01");
    applyAfterAChange("gnssPpkPointNameApply");
    EXPECT_EQ(label("gnssPpkPointNameError"), "工程已变化，请重新选择记录点后修改。");
}

TEST_F(ObservationEditors, ABatchWritesOnlyWhatWasTouched)
{
    load();
    select({"A-file", "K-file"});
    EXPECT_FALSE(isEnabled(Mode));
    select({"A-file", "B-file"});
    EXPECT_EQ(value("选择范围"), "已选 2 个观测文件");
    EXPECT_EQ(chosen(Method), "相位中心高");
    EXPECT_EQ(edit(Measured).placeholderText(), "多个值");
    EXPECT_FALSE(isEnabled(Apply));

    choose(Antenna, "乙厂 / B7");
    choose(Method, "底部高（杆高）");
    push(Apply);
    EXPECT_NEAR(file(0).antennaDelta[2], 1.284567, 1e-12);
    EXPECT_NEAR(file(1).antennaDelta[2], 2.284567, 1e-12);
    EXPECT_EQ(chosen(Antenna), "乙厂 / B7");

    type(Measured, "-1");
    push(Apply);
    EXPECT_EQ(label(Message), "量高必须为非负有限数值");
    type(Measured, "1.5");
    push(Apply);
    EXPECT_NEAR(file(1).antennaDelta[2], 1.55, 1e-12);
    EXPECT_EQ(text(Measured), "1.5000");
}

TEST_F(ObservationEditors, WhatWasTypedForSeveralFilesIsAppliedOnTheWayToAnother)
{
    load();
    select({"A-file", "B-file"});
    type(Measured, "1.5 m");
    answers.answer("应用");
    select({"K-file"});
    ASSERT_TRUE(JqTest::waitUntil([&] { return selection.observationIds().size() == 2; }));
    EXPECT_EQ(answers.lastBox().text, "2 个观测文件：量高必须为非负有限数值");
    EXPECT_EQ(text(Measured), "1.5 m");

    type(Measured, "1.5");
    answers.answer("应用");
    select({"K-file"});
    ASSERT_TRUE(JqTest::waitUntil([&] { return file(1).measuredHeight == 1.5; }));
    EXPECT_EQ(file(0).measuredHeight, 1.5);
    EXPECT_EQ(selection.observationId(), "K-file");
}

TEST_F(ObservationEditors, ARenamedRecordPointKeepsItsTaskSelected)
{
    load();
    selectTask("B", "K2");
    EXPECT_THAT(groups(), ElementsAre("PPK 基站坐标", "基线处理", "记录点观测"));
    EXPECT_EQ(value("将采用"), "观测近似坐标（未使用控制点）");
    EXPECT_FALSE(isEnabled("gnssPpkPointNameApply"));
    type("gnssPpkPointName", " ");
    push("gnssPpkPointNameApply");
    EXPECT_NE(label("gnssPpkPointNameError"), "");

    type("gnssPpkPointName", "桩9");
    push("gnssPpkPointNameApply");
    const BaselineTask* task = state.findTask(selection.currentTaskId());
    ASSERT_TRUE(task);
    EXPECT_EQ(task->from + "-" + task->to, "B-桩9");
    EXPECT_THAT(log(), HasSubstr("已修改点名：K2 → 桩9"));

    type("gnssPpkPointName", "桩10");
    answers.answer("应用");
    selectTask("B", "K1");
    ASSERT_TRUE(JqTest::waitUntil([&] { return text("gnssPpkPointName") == "K1"; }));
    EXPECT_THAT(log(), HasSubstr("已修改点名：桩9 → 桩10"));
}

TEST_F(ObservationEditors, AStationThatIsARecordPointTakesItsHeight)
{
    load();
    selectPoint("K1", GnssPageId::Stations);
    type("gnssPpkPointMeasuredHeight", "-0.1");
    push("gnssPpkPointNameApply");
    EXPECT_EQ(label("gnssPpkPointNameError"), "量高必须为非负有限数值");
    type("gnssPpkPointMeasuredHeight", "1.8");
    push("gnssPpkPointNameApply");
    EXPECT_EQ(file(2).occupations[0].measuredHeight, 1.8);
    EXPECT_EQ(file(2).occupations[1].measuredHeight, files[2].measuredHeight);
    EXPECT_EQ(value("相位中心高 (m)"), "1.8000");
    EXPECT_EQ(selection.key(), "K1");
}

TEST_F(ObservationEditors, ABaseGetsItsCoordinateBeforeAnyAdjustment)
{
    load([](Project& project) { project.approximateStations = {{"A", {30, 114, 50}, "RINEX:A"}}; });
    selectPoint("A", GnssPageId::Stations);
    type("stationCoordinate2", "61.25");
    push("gnssStationApply");
    EXPECT_EQ(value("将采用"), "手工站点坐标（未使用控制点）");
    EXPECT_EQ(value("本次大地高 (m)"), "61.250");
}

TEST_F(ObservationEditors, ATaskTellsItsState)
{
    load([](Project& project) {
        JqTest::Solve(taskOf(project, "A", "B"));
        taskOf(project, "A", "B").configuration = "mask=15";
        BaselineTask& stale = taskOf(project, "A", "K1");
        JqTest::Solve(stale);
        stale.current = false;
        stale.state = "失败";
        stale.message = "卫星不足";
    });
    selectTask("A", "K1");
    EXPECT_EQ(value("状态"), "重算失败");
    EXPECT_EQ(value("失败原因"), "卫星不足");
    EXPECT_EQ(value("上次采用（待重算）"), "未记录，重算后可查看");
    EXPECT_EQ(value("Cxx"), "4.000e-06");
    EXPECT_FALSE(row("网络检核提示"));

    selectTask("A", "B");
    EXPECT_EQ(value("已有成果"), "有效");
    EXPECT_EQ(value("RMS (m)"), "0.004");
    EXPECT_THAT(groups(), ElementsAre("基线属性", "协方差 (m²)", "基线处理", "网络检核提示"));
    QString configuration;
    answers.inDialog([&](QDialog& dialog) {
        configuration = dialog.findChild<QPlainTextEdit*>()->toPlainText();
    });
    JqTest::press(panel(), "查看成果对应配置");
    EXPECT_TRUE(JqTest::waitUntil([&] { return configuration == "mask=15"; }));

    push("gnssTaskProcessingEnabled");
    EXPECT_FALSE(state.findTask(selection.key())->processingEnabled);
}

} // namespace
