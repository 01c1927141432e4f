#include "coordinates/EpsgCoordinateSystemDialog.h"

#include "GdalSetup.h"
#include "forms/Layouts.h"

#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QSortFilterProxyModel>
#include <QStandardItemModel>
#include <QTableView>
#include <ogr_srs_api.h>

#include <map>

namespace Terrolan {

using namespace RoVuzizUi;

namespace {

enum { NameColumn, CodeColumn };

/// Names by code. GDAL lists a system once for each of its areas of use.
std::map<int, QString> LoadProjectedSystems()
{
    JqGdal::EnsureGdalReady();
    int count = 0;
    OSRCRSInfo** list = OSRGetCRSInfoListFromDatabase("EPSG", nullptr, &count);
    std::map<int, QString> systems;
    for (int index = 0; list && index < count; ++index) {
        const OSRCRSInfo& system = *list[index];
        const int code = QByteArray(system.pszCode).toInt();
        if (!system.bDeprecated && system.eType == OSR_CRS_TYPE_PROJECTED && code && system.pszName)
            systems.emplace(code, QString::fromUtf8(system.pszName));
    }
    OSRDestroyCRSInfoList(list);
    return systems;
}

QStandardItemModel* MakeSystemModel(QObject* parent)
{
    static const std::map<int, QString> systems = LoadProjectedSystems();
    auto* model = new QStandardItemModel(parent);
    model->setHorizontalHeaderLabels({"坐标系", "授权代码"});
    for (const auto& [code, name] : systems)
        model->appendRow(
            {new QStandardItem(name), new QStandardItem(QString("EPSG:%1").arg(code))});
    return model;
}

} // namespace

EpsgCoordinateSystemDialog::EpsgCoordinateSystemDialog(QWidget* parent)
    : QDialog(parent), m_matches(new QSortFilterProxyModel(this)), m_table(new QTableView)
{
    setWindowTitle("选择水平坐标系");
    resize(720, 600);
    auto* search = new QLineEdit;
    search->setPlaceholderText("搜索坐标系名称或 EPSG 编号");
    search->setClearButtonEnabled(true);

    m_matches->setSourceModel(MakeSystemModel(this));
    m_matches->setFilterKeyColumn(-1);
    m_matches->setFilterCaseSensitivity(Qt::CaseInsensitive);
    m_table->setModel(m_matches);
    m_table->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_table->setSelectionMode(QAbstractItemView::SingleSelection);
    m_table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    m_table->setAlternatingRowColors(true);
    m_table->verticalHeader()->hide();
    QHeaderView* header = m_table->horizontalHeader();
    header->setResizeContentsPrecision(0); // the rows in sight: measuring all would slow each key
    header->setSectionResizeMode(NameColumn, QHeaderView::Stretch);
    header->setSectionResizeMode(CodeColumn, QHeaderView::ResizeToContents);
    header->setMinimumSectionSize(fontMetrics().horizontalAdvance("EPSG:00000000"));

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->button(QDialogButtonBox::Ok)->setText("确定");
    buttons->button(QDialogButtonBox::Cancel)->setText("取消");
    setLayout(Column({search, Grow(m_table), buttons}));

    connect(search, &QLineEdit::textChanged, this, &EpsgCoordinateSystemDialog::filterSystems);
    connect(buttons, &QDialogButtonBox::accepted, this, &EpsgCoordinateSystemDialog::acceptChoice);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_table, &QTableView::doubleClicked, this, &QDialog::accept);
    filterSystems({});
}

QString EpsgCoordinateSystemDialog::selectedAuthorityCode() const
{
    return currentText(CodeColumn);
}

QString EpsgCoordinateSystemDialog::selectedName() const
{
    return currentText(NameColumn);
}

void EpsgCoordinateSystemDialog::filterSystems(const QString& text)
{
    m_table->setCurrentIndex({});
    m_matches->setFilterFixedString(text.trimmed());
    m_table->setCurrentIndex(m_matches->index(0, NameColumn));
}

void EpsgCoordinateSystemDialog::acceptChoice()
{
    if (m_table->currentIndex().isValid())
        accept();
    else
        QMessageBox::warning(this, "选择水平坐标系", "请选择一个坐标系。");
}

QString EpsgCoordinateSystemDialog::currentText(int column) const
{
    return m_table->currentIndex().siblingAtColumn(column).data().toString();
}

} // namespace Terrolan
