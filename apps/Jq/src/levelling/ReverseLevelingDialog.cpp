#include "levelling/ReverseLevelingDialog.h"

#include "app/LastDirectory.h"
#include "files/SiblingPath.h"
#include "forms/Layouts.h"
#include "forms/PathField.h"
#include "forms/Questions.h"
#include "levelling/Dl502Records.h"
#include "levelling/ReverseLevelingWorkflow.h"
#include "levelling/SegmentTable.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>
#include <QPushButton>

namespace Jq {
namespace {

using namespace RoVuzizUi;

constexpr char InputFolderKey[] = "ReverseLeveling/LastInputDir";
constexpr char OutputFolderKey[] = "ReverseLeveling/LastOutputDir";

/// Its folder is remembered when a file was written there, not when it was chosen.
PathField* MakeOutputField()
{
    const QString folder = JqShared::OpenLastDirectorySettings().value(OutputFolderKey).toString();
    auto* field = new PathField(PathField::SaveFile, {.title = "输出 DL502 数据文件",
                                                      .filter = "CSV 文件 (*.csv);;所有文件 (*.*)",
                                                      .fallback = folder});
    if (!folder.isEmpty())
        field->setPath(folder + '/');
    return field;
}

} // namespace

struct ReverseLevelingDialog::Impl {
    SegmentTable* table = new SegmentTable;
    QPushButton* importBook = new QPushButton("从HVS手簿导入...");
    QPushButton* addRow = new QPushButton("添加行");
    QPushButton* deleteRow = new QPushButton("删除行");
    PathField* output = MakeOutputField();
    QPushButton* generate = new QPushButton("生成");

    JqDomain::ReverseLevelingRequest request() const
    {
        return {table->segments(), output->path().toStdString()};
    }

    bool mayDiscardSegments(QWidget* owner, const QString& title) const
    {
        return MayDiscard(owner, title, {table->hasTypedCells() ? "录入的测段数据" : QString()});
    }
};

ReverseLevelingDialog::ReverseLevelingDialog(QWidget* parent)
    : FileToolDialog(parent), m(std::make_unique<Impl>())
{
    setWindowTitle("高程成果反推水准观测数据");
    auto* segments = Column({m->table, Row({m->importBook, Stretch(), m->addRow, m->deleteRow})});
    auto* body = Column({
        Grow(Group("测段数据录入", segments)),
        Group("输出 DL502 数据文件", m->output),
    });
    setBody(body, m->generate);
    resize(640, 420);

    connect(m->importBook, &QPushButton::clicked, this,
            &ReverseLevelingDialog::onImportFromHvsExcel);
    connect(m->addRow, &QPushButton::clicked, m->table, &SegmentTable::addBlankRow);
    connect(m->deleteRow, &QPushButton::clicked, m->table, &SegmentTable::deleteCurrentRow);
    connect(m->generate, &QPushButton::clicked, this, &ReverseLevelingDialog::onGenerate);
}

ReverseLevelingDialog::~ReverseLevelingDialog() = default;

void ReverseLevelingDialog::reject()
{
    if (m->mayDiscardSegments(this, "关闭"))
        FileToolDialog::reject();
}

void ReverseLevelingDialog::onImportFromHvsExcel()
{
    if (!m->mayDiscardSegments(this, "导入"))
        return;
    const QString path =
        ChooseOpenFile(this, {"选择 HVS 直出的 Excel 手簿", "Excel 文件 (*.xlsx)", InputFolderKey});
    if (path.isEmpty())
        return;
    const auto result = JqWorkflow::ReverseLevelingWorkflow::ImportSegments(path.toStdString());
    if (!result.success)
        return showError(ToQString(result.message));

    m->table->setSegments(result.segments);
    m->output->setPath(JqIO::SiblingPath(path, "_DL502数据.csv"));
    clearError();
    emit logInfo(ToQString(result.message));
}

void ReverseLevelingDialog::onGenerate()
{
    using Workflow = JqWorkflow::ReverseLevelingWorkflow;
    const auto request = m->request();
    if (const std::string problem = Workflow::CheckRequest(request); !problem.empty())
        return showError(ToQString(problem));
    if (!mayReplace(request.outputPath))
        return;
    emit logInfo("开始生成水准观测数据...");
    const auto result = Workflow::Generate(request);
    if (!result.success)
        return showError(ToQString(result.message));

    const QString path = ToQString(result.outputPath);
    JqShared::RememberLastDirectory(QFileInfo(path).path(), OutputFolderKey);
    emit logInfo(ToQString(result.message));
    const QString text =
        QString(
            "水准观测数据已生成：\n%1\n\n共 %2 站（往测/返测各 %3 站）\n请用【DL502往返手簿】导入此 CSV 生成 Excel 手簿。")
            .arg(path, QString::number(result.stations), QString::number(result.stations / 2));
    finish(path, text + QString("\n\n注意：%1。文件首行和由它生成的手簿均带有此标记。")
                            .arg(JqDomain::SimulatedDataMark));
}

} // namespace Jq
