#include "exchange/BatchAngleFormatDialog.h"

#include "exchange/BatchAngleFile.h"
#include "exchange/PointTableParsers.h"
#include "files/SiblingPath.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "text/Utf8.h"

#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTableWidget>

namespace Jq {
namespace {

using namespace RoVuzizUi;

QTableWidget* MakeResultTable()
{
    auto* table = new QTableWidget(0, 7);
    table->setHorizontalHeaderLabels(
        {"点名", "原始纬度B", "原始经度L", "原始高程H", "输出纬度B", "输出经度L", "输出高程H"});
    table->verticalHeader()->hide();
    table->setAlternatingRowColors(true);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->setSelectionMode(QAbstractItemView::SingleSelection);
    table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    for (int column = 1; const int width : {150, 150, 110, 180, 180, 110})
        table->setColumnWidth(column++, width);
    return table;
}

} // namespace

struct BatchAngleFormatDialog::Impl {
    QLineEdit* source = new QLineEdit;
    QComboBox* format = new QComboBox;
    QTableWidget* table = MakeResultTable();
    QLabel* status = new QLabel("尚未导入数据");
    QPushButton* exportButton = new QPushButton("导出结果...");
    JqDomain::BatchAngleTable data;
    QString notes; // about its reading

    JqDomain::AngleNotation notation() const
    {
        return JqDomain::AngleNotation(format->currentIndex());
    }
};

BatchAngleFormatDialog::BatchAngleFormatDialog(QWidget* parent)
    : QDialog(parent), m(std::make_unique<Impl>())
{
    setWindowTitle("批量经纬度格式转换");
    setMinimumSize(900, 560);
    resize(1080, 680);
    m->source->setReadOnly(true);
    m->source->setPlaceholderText("支持 xlsx、csv、txt；列顺序为点名、纬度B、经度L、高程H");
    m->format->addItems({"度.度", "度:分:秒", "度°分′秒″"});
    m->format->setCurrentIndex(1);
    m->format->setFixedWidth(180);
    m->exportButton->setEnabled(false);
    auto* importButton = new QPushButton("导入数据...");
    auto* closeButton = new QPushButton("关闭");
    auto* hint = new QLabel(
        "导入时逐行自动识别十进制度、冒号度分秒或符号度分秒；数值型内容按十进制度处理。");
    hint->setWordWrap(true);
    setLayout(
        Padded(Column({
                   Grid({{"原始数据:", Grow(m->source), importButton}, {"输出格式:", m->format}}),
                   hint,
                   Grow(m->table),
                   Row({Grow(m->status), m->exportButton, closeButton}),
               }),
               10, 8));

    connect(importButton, &QPushButton::clicked, this, &BatchAngleFormatDialog::importData);
    connect(m->exportButton, &QPushButton::clicked, this, &BatchAngleFormatDialog::exportResult);
    connect(closeButton, &QPushButton::clicked, this, &QDialog::accept);
    connect(m->format, &QComboBox::currentIndexChanged, this, [this] {
        if (!m->data.rows.empty())
            refreshTable();
    });
}

BatchAngleFormatDialog::~BatchAngleFormatDialog() = default;

void BatchAngleFormatDialog::importData()
{
    const QString path =
        ChooseOpenFile(this, {"导入经纬度原始数据", "表格文件 (*.xlsx *.csv *.txt);;所有文件 (*.*)",
                              "BatchAngleFormatImport"});
    if (path.isEmpty())
        return;
    const auto file = JqIO::LocalTableFileRepository::ReadPoints(
        path.toStdString(), JqDomain::CoordinateKind::Geodetic);
    if (!file.success) {
        QMessageBox::warning(this, "导入失败", ToQString(file.message));
        return;
    }
    auto parsed = JqIO::ParseBatchAngleRows(file.cells);
    if (parsed.rows.empty()) {
        QMessageBox::warning(this, "没有数据",
                             "文件中没有符合“点名、纬度B、经度L、高程H”列顺序的数据。");
        return;
    }
    m->data = std::move(parsed);
    m->notes = ToQString(file.notes.Lines());
    m->status->setStyleSheet(file.notes.doubt.empty() ? "" : "color: #c99430;");
    m->source->setText(path);
    refreshTable();
}

void BatchAngleFormatDialog::refreshTable()
{
    m->table->setRowCount(0);
    m->table->setRowCount(m->data.rows.size());
    for (int line = 0; const JqDomain::BatchAngleRow& point : m->data.rows) {
        const QStringList converted = JqIO::ConvertedCells(point, m->notation());
        for (int place = 0; const QString& text : {converted[0], ToQString(point.latitudeText),
                                                   ToQString(point.longitudeText), converted[3],
                                                   converted[1], converted[2], converted[3]}) {
            auto* cell = new QTableWidgetItem(text);
            cell->setTextAlignment(Qt::AlignCenter);
            m->table->setItem(line, place++, cell);
        }
        ++line;
    }
    m->table->resizeColumnToContents(0);
    m->status->setText(
        QString("有效 %1 行，忽略 %2 行").arg(m->data.rows.size()).arg(m->data.ignoredRows) +
        m->notes);
    m->exportButton->setEnabled(!m->data.rows.empty());
}

void BatchAngleFormatDialog::exportResult()
{
    const QString path = ChooseSaveFile(
        this,
        {"导出经纬度格式转换结果", "Excel 文件 (*.xlsx);;CSV 文件 (*.csv);;文本文件 (*.txt)",
         "BatchAngleFormatExport", JqIO::SiblingPath(m->source->text(), "_经纬度格式转换.xlsx")});
    if (path.isEmpty())
        return;
    const auto result = JqIO::WriteBatchAngles(path, m->data.rows, m->notation());
    if (result.success)
        QMessageBox::information(this, "导出完成", ToQString(result.message));
    else
        QMessageBox::warning(this, "导出失败", ToQString(result.message));
}

} // namespace Jq
