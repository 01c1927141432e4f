#include "levelling/F3ToExcelDialog.h"

#include "forms/Layouts.h"
#include "levelling/BookFilesGroup.h"
#include "levelling/RefractionBox.h"
#include "levelling/TriangleHeightWorkflow.h"
#include "text/Utf8.h"

#include <QCheckBox>
#include <QDoubleSpinBox>
#include <QPushButton>

namespace Jq {
namespace {

using namespace RoVuzizUi;

BookFilesGroup* MakeFilesGroup(bool isHvs)
{
    const QString key = "F3ToExcel/LastInputDir";
    const Chooser hvs{"HVS原始文件", "HVS原始文件 (*.HVS);;所有文件 (*.*)", key};
    const Chooser gt3{"F3设站原始文件", "F3设站文件 (*.GT3);;所有文件 (*.*)", key};
    return new BookFilesGroup({
        .inputLabel = isHvs ? "HVS原始文件:" : "GT3 原始数据:",
        .inputChooser = isHvs ? hvs : gt3,
        .missingInputMessage = "请先选择 GT3 原始数据文件",
        .outputTitle = "输出 Excel 手簿",
        .outputKey = "F3ToExcel/LastOutputDir",
        .outputSuffix = "_三角高程手簿.xlsx",
    });
}

} // namespace

struct F3ToExcelDialog::Impl {
    bool isHvs = false;
    BookFilesGroup* files = MakeFilesGroup(isHvs);
    QCheckBox* applyRefraction = new QCheckBox("球气差改正");
    RefractionBox* refraction = new RefractionBox(0.20);
    QCheckBox* applyProjection = new QCheckBox("高程投影改正");
    QDoubleSpinBox* projection = new QDoubleSpinBox;
    QPushButton* generate = new QPushButton("生成手簿");

    JqDomain::TriangleHeightBookRequest request() const
    {
        auto correction = refraction->correction();
        correction.applyProjectionCorrection = applyProjection->isChecked();
        correction.projectionCorrection = projection->value();
        const auto [input, output] = files->paths();
        return {input, output, correction};
    }
};

F3ToExcelDialog::F3ToExcelDialog(Input input, QWidget* parent)
    : FileToolDialog(parent), m(std::make_unique<Impl>(input == Hvs))
{
    setWindowTitle(m->isHvs ? "HVS直出三角高程手簿" : "F3直出三角高程手簿");
    m->applyRefraction->setChecked(true);
    m->projection->setDecimals(1);
    m->projection->setRange(-1000, 10000);
    m->projection->setSuffix(" m");
    m->projection->setEnabled(false);

    auto* corrections = Grid({
        {m->applyRefraction, m->refraction, Stretch()},
        {m->applyProjection, m->projection},
    });
    setBody(Column({m->files, Group("改正参数", corrections), Stretch()}), m->generate);
    resize(480, 230);

    connect(m->applyRefraction, &QCheckBox::toggled, m->refraction, &QWidget::setEnabled);
    connect(m->applyProjection, &QCheckBox::toggled, m->projection, &QWidget::setEnabled);
    connect(m->generate, &QPushButton::clicked, this, &F3ToExcelDialog::onGenerate);
}

F3ToExcelDialog::~F3ToExcelDialog() = default;

void F3ToExcelDialog::onGenerate()
{
    if (const QString missing = m->files->missingPathMessage(); !missing.isEmpty())
        return showError(missing);
    if (!mayReplace(m->files->paths().outputPath))
        return;
    emit logInfo("开始生成三角高程手簿...");
    using Workflow = JqWorkflow::TriangleHeightWorkflow;
    const auto result = m->isHvs ? Workflow::CreateBookFromHvs(m->request())
                                 : Workflow::CreateBookFromGt3(m->request());
    for (const std::string& line : result.logLines)
        emit logError(ToQString(line));
    if (!result.success)
        return showError(ToQString(result.message));

    const QString path = ToQString(result.outputPath);
    emit logInfo(QString("三角高程手簿已生成: %1").arg(path));
    emit logInfo(ToQString(result.message));
    QString text = QString("三角高程手簿已生成：\n%1").arg(path);
    if (!result.logLines.empty())
        text += QString("\n\n注意：有 %1 条记录需要核实，请查看日志").arg(result.logLines.size());
    finish(path, text);
}

} // namespace Jq
