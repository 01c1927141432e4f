#pragma once

#include "gnss/RealWorker.h"
#include "gnss/SimulatedSurvey.h"
#include "settings/SettingsFixture.h"
#include "tables/GnssTexts.h"

#include <QDir>

namespace JqTest {

/// The real window with the real worker, worked only through its commands and widgets.
class SurveyFixture : RealWorker, public SettingsFixture {
protected:
    void newProject(const QString& path)
    {
        QDir().mkpath(QFileInfo(path).path());
        answers.choose(path);
        run("gnssNewProject");
    }

    void importAndSolve()
    {
        newProject(projectPath);
        const QStringList files = DuVazuVa::ToQStringList(survey.writeTo(folder.path("观测")));
        inDialog("gnssImportObservations", [&](QDialog& dialog) {
            answers.chooseAll(files);
            press(dialog, "添加文件…");
            press(dialog, "导入");
        });
        ASSERT_EQ(find("gnssObservationTable").rowCount(), files.size()) << log();
        run("gnssProcessAllBaselines");
        ASSERT_THAT(log(), testing::HasSubstr("失败 0，取消 0"));
    }

    void setMeridianAndControlPoints(const QByteArray& table)
    {
        inDialog("gnssCoordinateSettings", [](QDialog& dialog) {
            type(child(dialog, "projectionCentralMeridian"), "11400");
            press(dialog, "确定");
        });
        answers.choose(folder.write("控制点.csv", table));
        run("gnssImportControlPoints");
    }

    SimulatedSurvey survey;
    const QString projectPath = folder.path("工程/控制网.vezevo");
};

} // namespace JqTest
