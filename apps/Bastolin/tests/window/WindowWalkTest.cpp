#include "GnssWindowFixture.h"
#include "OpenedOnDesktop.h"
#include "Walk.h"

#include <QHeaderView>
#include <QScrollArea>
#include <QTest>
#include <QTimer>

using namespace JqTest;

namespace {

/// An ordinary day at the window. Whatever was done, and whether or not it worked: as soon as the
/// window waits for its user again, all that can be done can also be pressed.
class WindowDay : GnssWindowFixture, public Walk {
public:
    explicit WindowDay(unsigned) : Walk(&answers)
    {
        windowManager.callOnTimeout([this] {
            if (!window.isActiveWindow() && !QApplication::activeModalWidget())
                window.activateWindow();
        });
        windowManager.start(1);
        openNext();
        step("看另一页", 4, [this] { show(any(Pages)); });
        step("按列排序", 4, [this] { sort(); });
        step("点一行", 2, [this] { clickRow(); });
        step("停用或启用基线", 2, [this] {
            const auto line = any(state.project().importedBaselines);
            hasResult = false;
            state.finishEdit(controller.SetBaselineUse(line.id, !line.enabled));
        });
        for (const char* command :
             {"gnssFreeAdjustment", "gnssWeightedAdjustment", "gnssPlanarRigidAdjustment"})
            step(command, 2, [this, command] {
                run(command);
                hasResult = true;
            });
        step("保存", 2, [this] { run("gnssSaveProject"); });
        step("磁盘已满时保存", 2, [this] {
            const FullDisk full(10);
            run("gnssSaveProject");
        });
        step("另存为", [this] {
            answers.choose(folder.path(QString("%1/net.vezevo").arg(++folders)));
            run("gnssSaveProjectAs");
        });
        for (const char* command : {"gnssExportAdjustmentReport", "gnssExportStationCoordinates"})
            step(command, 3, [this, command] {
                answers.choose(folder.path("成果"));
                run(command);
            });
        step("打开另一个工程", [this] { openNext(); });
    }

private:
    void TestBody() override {}

    void openNext()
    {
        SimulatedNetwork network;
        network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
        for (const char* name : {"P1", "P3", "P7"})
            network.AddTarget(name);
        if (!window.OpenProjectFile(
                write(network.project, QString("%1/net.vezevo").arg(++folders))))
            return; // the user wants to go on with the present one
        waitForJob();
        hasResult = false;
    }

    GnssDataTable* shownTable()
    {
        const auto tables = window.findChildren<GnssDataTable*>();
        const auto shown = std::ranges::find_if(
            tables, [](auto* table) { return table->isVisible() && table->rowCount() > 0; });
        return shown == tables.end() ? nullptr : *shown;
    }

    void sort()
    {
        if (auto* table = shownTable()) {
            auto* header = table->horizontalHeader();
            const int x = header->sectionViewportPosition(1) + header->sectionSize(1) / 2;
            QTest::mouseClick(header->viewport(), Qt::LeftButton, {}, {x, header->height() / 2});
        }
    }

    void clickRow()
    {
        if (auto* table = shownTable())
            click(*table, int(pick(table->rowCount())), 1);
    }

    void check() override
    {
        waitForJob(); // a header's click waits for a screening to stop
        QStringList free{"gnssSaveProject",         "gnssSaveProjectAs",      "gnssProjectSettings",
                         "gnssCoordinateSettings",  "gnssImportObservations", "gnssImportBaselines",
                         "gnssImportControlPoints", "gnssFreeAdjustment"};
        if (hasResult)
            free << "gnssExportAdjustmentReport"
                 << "gnssExportStationCoordinates";
        free.removeIf([this](auto& name) { return action(window, name)->isEnabled(); });
        expectNear("Disabled: " + free.join(' ').toStdString(), double(free.size()), 0, 0);
        EXPECT_TRUE(context.pages.propertyArea()->isEnabled());
    }

    static constexpr GnssPageId Pages[] = {GnssPageId::Network, GnssPageId::Stations,
                                           GnssPageId::Baselines, GnssPageId::Points,
                                           GnssPageId::Controls};
    OpenedOnDesktop desktop;
    QTimer windowManager; // which makes the window active again behind a dialog
    bool hasResult = false;
    int folders = 0;
};

TEST(WindowWalk, WhatCanBeDoneCanBePressed)
{
    TakeWalks<WindowDay>({.walks = 10, .steps = 15});
}

} // namespace
