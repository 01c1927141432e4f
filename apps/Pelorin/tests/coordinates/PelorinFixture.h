#pragma once

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "coordinates/CoordinatePage.h"
#include "coordinates/MainWindow.h"

#include <QComboBox>
#include <QLineEdit>
#include <QTabWidget>
#include <gmock/gmock.h>

/// The window in a program folder of its own.
class PelorinFixture : public testing::Test {
protected:
    using PointTable = RoVuzizUi::PointTable;

    PelorinFixture()
    {
        JqShared::SetProgramDirectory(folder.path());
        restart();
    }
    ~PelorinFixture() override { JqShared::SetProgramDirectory({}); }

    void restart() { window = std::make_unique<Pelorin::MainWindow>(); }

    RoVuzizUi::CoordinatePage& page() const
    {
        return *window->findChild<RoVuzizUi::CoordinatePage*>();
    }
    RoVuzizUi::ParameterPanel& panel() const { return page().context().panel; }
    PointTable& controlPoints() const
    {
        return *window->findChild<PointTable*>("controlPointTable");
    }
    PointTable& points() const { return *window->findChild<PointTable*>("calcPointTable"); }

    void run(const QString& command) const { JqTest::trigger(*window, command); }
    bool isEnabled(const QString& command) const
    {
        return JqTest::action(*window, command)->isEnabled();
    }
    void runWithFile(const QString& command, const QString& path)
    {
        answers.choose(path);
        run(command);
    }
    void import(const QString& command, const QByteArray& content)
    {
        runWithFile(command, folder.write("input.csv", content));
    }
    void importSample(const QString& command, const QString& name)
    {
        runWithFile(command, JqTest::SamplePath("Pelorin/" + name));
    }
    void chooseKinds(const QString& source, const QString& target) const
    {
        JqTest::press(JqTest::groupBox(*window, "源坐标类型"), source);
        JqTest::press(JqTest::groupBox(*window, "目标坐标类型"), target);
    }
    void chooseModel(const QString& model) const
    {
        JqTest::selectEntry(*window, "转换模型:", model);
    }
    QLineEdit& meridian() const { return *JqTest::editor<QLineEdit>(panel(), "中央子午线:"); }

    /// What was logged since the last call.
    std::string takeLog() const
    {
        const auto text = page().context().log.toPlainText().toStdString();
        page().context().log.clear();
        return text;
    }
    static void type(PointTable& table, int row, int column, const QString& text)
    {
        table.model()->setData(table.model()->index(row, column), text);
    }
    static double number(const PointTable& table, int row, int column)
    {
        return std::stod(table.text(row, column));
    }

    JqTest::TempFolder folder;
    JqTest::ModalAnswers answers;
    std::unique_ptr<Pelorin::MainWindow> window;
};
