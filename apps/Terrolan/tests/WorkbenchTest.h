#pragma once

#include "DialogDriver.h"
#include "MenuAnswers.h"
#include "TestFiles.h"
#include "WindowEvents.h"
#include "app/LastDirectory.h"
#include "app/ProgramFolders.h"
#include "coordinates/ParameterFileController.h"
#include "layers/LayerTreeWidget.h"
#include "shell/WorkbenchContext.h"
#include "workbench/MainWindow.h"

#include <QMouseEvent>
#include <QProgressDialog>
#include <QStatusBar>
#include <QTest>
#include <gmock/gmock.h>

namespace JqTest {

/// The real main window with all its controllers, on screen, in an empty program folder of its own
/// that holds the shipped configuration.
class WorkbenchTest : public testing::Test {
protected:
    void SetUp() override
    {
        JqShared::SetProgramDirectory(home.path());
        // No test reaches the web: its addresses lead to a closed port here.
        for (const QString file : {"config/imagery_sources.json", "data/simple.earth"})
            home.write(
                file,
                ReadBytes(ProgramPath("DeVoz/" + file)).replace("https://", "http://127.0.0.1:1/"));
        start();
    }

    void TearDown() override
    {
        window.reset();
        JqShared::SetProgramDirectory({});
    }

    /// Closes the window as the user does, and opens a new one.
    void restart()
    {
        context().window.close();
        start();
    }

    virtual Terrolan::WorkbenchContext& context() const { return window->context(); }
    std::string log() const { return context().messages.logText().toStdString(); }
    QString status() const { return context().window.statusBar()->currentMessage(); }

    void run(Terrolan::Command command) const
    {
        QAction& action = context().commands.action(command);
        ASSERT_TRUE(action.isEnabled()) << action.text().toStdString();
        action.trigger();
    }

    /// Until no load shows its progress.
    bool waitForLoads() const
    {
        return waitUntil([&] { return !context().window.findChild<QProgressDialog*>(); });
    }

    QImage capture(Terrolan::ViewKind view) const
    {
        return context().views.window(view)->captureImage();
    }

    /// For a move, `button` is the one that is held.
    void mouse(Terrolan::ViewKind view, QEvent::Type type, QPointF at,
               Qt::MouseButton button = Qt::NoButton) const
    {
        QWindow* target = context().views.window(view);
        QMouseEvent event(type, at, target->mapToGlobal(at),
                          type == QEvent::MouseMove ? Qt::NoButton : button,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : button, {});
        QCoreApplication::sendEvent(target, &event);
    }

    void click(Terrolan::ViewKind view, QPointF at, Qt::MouseButton button = Qt::LeftButton) const
    {
        mouse(view, QEvent::MouseButtonPress, at, button);
        mouse(view, QEvent::MouseButtonRelease, at, button);
    }

    /// The project's set, which exists, was applied after it had served here.
    static void noteJobOfProjectsSet(double longitude, double latitude)
    {
        const auto served = RoVuzizUi::JobData::OfFile(
            "控制点.csv", {.degrees{{longitude, longitude, latitude, latitude}}});
        const QString version = QFileInfo(RoVuzizUi::DefaultT47ParameterFilePath())
                                    .lastModified()
                                    .toString(Qt::ISODateWithMs);
        JqShared::OpenLastDirectorySettings().setValue(
            "ConversionParameter.Job",
            QVariantList{version, QVariant(QVariantList{served.stored(), {}, {}})});
    }

    /// The ids in a view's tree, from the top down.
    QStringList layerIds(Terrolan::ViewKind view) const
    {
        QStringList ids;
        for (const auto& entry : context().layers.entries(view))
            ids << entry.id.toText();
        return ids;
    }

    /// Throws when the tree has no such layer.
    QTreeWidgetItem& layerItem(Terrolan::ViewKind view, const QString& id) const
    {
        if (auto* item = context().layers.tree(view).findLayerItem(Terrolan::LayerId::fromText(id)))
            return *item;
        throw std::runtime_error("no layer " + id.toStdString());
    }
    QTreeWidgetItem& layerItem(const Terrolan::LayerId& id) const
    {
        return layerItem(id.view, id.toText());
    }

    /// Right-clicks a layer or category, picks the entries, and gives what each menu offered.
    static QList<QStringList> chooseInMenus(const QTreeWidgetItem& item,
                                            std::initializer_list<QString> entries)
    {
        const MenuAnswers answers(entries);
        QTreeWidget* tree = item.treeWidget();
        emit tree->customContextMenuRequested(tree->visualItemRect(&item).center());
        runQueuedCalls(); // removals wait for the event loop
        return answers.offered();
    }

    TempFolder home;
    std::unique_ptr<Terrolan::MainWindow> window;

private:
    virtual void makeWindow()
    {
        window.reset();
        window = std::make_unique<Terrolan::MainWindow>();
    }

    void start()
    {
        makeWindow();
        context().window.show();
        ASSERT_TRUE(waitUntilExposed(*context().views.window(Terrolan::ViewKind::Planar)));
    }
};

} // namespace JqTest
