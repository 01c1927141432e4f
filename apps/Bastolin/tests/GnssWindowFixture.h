#pragma once

#include "DialogDriver.h"
#include "ErrorText.h"
#include "Errors.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/store/ProjectFile.h"
#include "tables/GnssDataTable.h"
#include "window/GnssAdjustmentWindow.h"
#include "window/GnssPage.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <gmock/gmock.h>

namespace JqTest {

/// The real window, shown at 1360 × 768, with `answers` for whatever would block.
class GnssWindowFixture : public testing::Test {
protected:
    using GnssPageId = DuVazuVa::GnssPageId;
    using GnssDataTable = DuVazuVa::GnssDataTable;
    using AdjustmentMode = JqDomain::Gnss::AdjustmentMode;

    GnssWindowFixture()
    {
        window.resize(1360, 768);
        window.show();
    }

    /// Returns the file's path.
    QString write(const JqDomain::Gnss::Project& project, const QString& name = "net.vezevo")
    {
        RequireNoError(JqIO::Gnss::WriteProject(folder.utf8Path(name), project));
        return folder.path(name);
    }

    /// Saves the project, and opens that file as the user would.
    void open(const JqDomain::Gnss::Project& project = SimulatedNetwork().project)
    {
        if (!window.OpenProjectFile(write(project)))
            throw std::runtime_error("the window refused to open the project");
        waitForJob();
        if (!window.property("gnssOpenSucceeded").toBool())
            throw std::runtime_error(window.property("gnssOpenError").toString().toStdString());
    }

    /// Until the main job, those that it starts and pending header clicks are done.
    void waitForJob()
    {
        if (!waitUntil([this] { return !state.isLocked(); }))
            throw std::runtime_error("the window stays locked");
    }

    /// A ribbon command by name, and its job.
    void run(const QString& command)
    {
        trigger(window, command);
        waitForJob();
    }

    /// Gives the controller a result, without the calculation commands.
    void adjust(AdjustmentMode mode)
    {
        auto result = JqWorkflow::GnssProjectController::RunAdjustment(
            controller.Project(), mode, controller.Revision(), {}, {},
            controller.ObservationQuality());
        const std::string message = result.message;
        if (!result.valid || !controller.AcceptResult(std::move(result)))
            throw std::runtime_error("no result: " + message);
        state.refresh();
    }

    /// A page is filled only while it is shown.
    QWidget& show(GnssPageId id)
    {
        context.pages.showPage(id);
        QApplication::processEvents();
        if (!context.pages.page(id))
            throw std::runtime_error("no such page");
        return *context.pages.page(id);
    }

    template <class Widget = GnssDataTable>
    Widget& find(const QString& objectName)
    {
        auto* widget = window.findChild<Widget*>(objectName);
        if (!widget)
            throw std::runtime_error("no widget " + objectName.toStdString());
        return *widget;
    }

    /// With the mouse, in the middle of the cell.
    static void click(QAbstractItemView& view, const QModelIndex& index,
                      Qt::KeyboardModifiers keys = {})
    {
        view.scrollTo(index);
        const QPoint at = view.visualRect(index).center();
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, at, view.viewport()->mapToGlobal(at), Qt::LeftButton,
                              type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton,
                              keys);
            QApplication::sendEvent(view.viewport(), &event);
        }
    }

    static void click(QTableWidget& table, int row, int column, Qt::KeyboardModifiers keys = {})
    {
        click(table, table.model()->index(row, column), keys);
    }

    std::string log() { return find<QPlainTextEdit>("gnssLog").toPlainText().toStdString(); }

    TempFolder folder;
    ModalAnswers answers;
    DuVazuVa::GnssAdjustmentWindow window;
    DuVazuVa::GnssContext& context = window.context();
    DuVazuVa::GnssStateController& state = context.state;
    DuVazuVa::GnssSelectionController& selection = context.selection;
    JqWorkflow::GnssProjectController& controller = state.controller();
};

} // namespace JqTest
