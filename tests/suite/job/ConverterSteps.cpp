#include "DialogDriver.h"
#include "Errors.h"
#include "ModalAnswers.h"
#include "Steps.h"
#include "app/LastDirectory.h"
#include "osgb/OsgbToolDialog.h"
#include "pointcloud/LasConverterDialog.h"
#include "raster/DomToolDialog.h"

#include <QDir>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTabWidget>
#include <gtest/gtest.h>

namespace JqTest {
namespace {

/// The three converters have these fields in common. The input is chosen already.
void Convert(const QWidget& page, const Conversion& conversion, const QString& successText)
{
    QDir().mkpath(conversion.outputFolder);
    ModalAnswers answers;
    answers.choose(conversion.outputFolder).choose(conversion.t47);
    pressBeside(page, "输出目录：");
    pressBeside(page, "T47参数文件：");
    editor<QLineEdit>(page, "原始坐标中央子午线：")->setText(conversion.sourceMeridian);
    EXPECT_EQ(button(page, "开始转换")->isEnabled(), conversion.sourcePlane.isEmpty());
    if (!conversion.sourcePlane.isEmpty())
        selectEntry(page, "原始坐标所在平面：", conversion.sourcePlane);
    press(page, "开始转换");
    Require(waitUntil([&] { return button(page, "开始转换")->isEnabled(); }), "it never ends");
    Require(showsText(page, successText),
            page.findChildren<QPlainTextEdit*>().last()->toPlainText());
    JqShared::OpenLastDirectorySettings().clear(); // else the next window begins with this batch
}

void AddFile(const QWidget& page, const QString& path)
{
    ModalAnswers answers;
    answers.choose(path);
    press(page, "添加...");
}

QWidget& FrontPage(const QWidget& window)
{
    return *window.findChild<QTabWidget*>()->currentWidget();
}

} // namespace

void ConvertInDrusket(const QString& raster, RasterKind kind, const Conversion& conversion)
{
    const Drusket::DomToolDialog window;
    AddFile(FrontPage(window), raster);
    if (kind == RasterKind::Surface)
        press(FrontPage(window), "DEM/DSM高程模型");
    Convert(FrontPage(window), conversion, "DOM转换：全部完成");
}

void ConvertInLumivex(const QString& cloud, const Conversion& conversion)
{
    const Lumivex::LasConverterDialog window;
    AddFile(window, cloud);
    Convert(window, conversion, "全部完成");
}

void ConvertInSarvelt(const QString& model, const Conversion& conversion)
{
    const Sarvelt::OsgbToolDialog window;
    {
        ModalAnswers answers;
        answers.choose(model);
        pressBeside(FrontPage(window), "输入目录：");
    }
    Convert(FrontPage(window), conversion, "OSGB转换：完成转换");
}

void ExportCloudInSarvelt(const QString& model, const QString& outputFolder)
{
    Sarvelt::OsgbToolDialog window;
    window.showExportPage();
    const QWidget& page = FrontPage(window);
    ModalAnswers answers;
    answers.choose(model).choose(outputFolder);
    pressBeside(page, "输入目录：");
    pressBeside(page, "输出目录：");
    selectEntry(page, "输出类型：", "仅点云");
    press(page, "开始转换");
    Require(waitUntil([&] { return button(page, "开始转换")->isEnabled(); }), "it never ends");
    Require(showsText(page, "LAS 输出"), "no cloud");
    JqShared::OpenLastDirectorySettings().clear();
}

} // namespace JqTest
