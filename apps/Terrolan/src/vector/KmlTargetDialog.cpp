#include "vector/KmlTargetDialog.h"

#include "coordinates/EpsgCoordinateSystemDialog.h"
#include "coordinates/ParameterFileController.h"
#include "forms/Layouts.h"
#include "forms/PathField.h"
#include "layers/LayerPaths.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>

namespace Terrolan {

using namespace RoVuzizUi;
using JqDomain::KmlTargetKind;

namespace {

QLabel* WrappedLabel(const QString& text)
{
    auto* label = new QLabel(text);
    label->setWordWrap(true);
    return label;
}

} // namespace

KmlTargetDialog::KmlTargetDialog(
    QWidget* parent, const QString& defaultT47Path,
    const std::optional<DeVozService::KmlCrsRecommendation>& recommendation)
    : QDialog(parent),
      m_introduction(WrappedLabel("KML 源坐标按经纬度读取，请选择转换到当前平面视图的方式。")),
      m_kind(new QComboBox), m_system(new QLineEdit),
      m_t47(
          new PathField(PathField::OpenFile,
                        {"选择 T47 参数文件", "T47 参数文件 (*.T47 *.t47 *.ini);;所有文件 (*.*)"})),
      m_keptT47(m_kept.add(m_t47->edit(), "转换参数 %1",
                           [this] { return NameOfParameters(m_t47->path()); }))
{
    setWindowTitle("KML 目标坐标设置");
    setMinimumWidth(620);
    m_kind->addItem("标准坐标系（EPSG）", int(KmlTargetKind::StandardCrs));
    m_kind->addItem("T47 参数文件", int(KmlTargetKind::LocalT47));
    m_system->setReadOnly(true);
    m_system->setPlaceholderText("请选择 EPSG 坐标系");
    m_t47->setPath(defaultT47Path);
    m_t47->button()->setText("浏览…");
    m_t47->setEnabled(false);
    auto* choose = new QPushButton(recommendation ? "选择其他坐标系…" : "选择…");
    choose->setAutoDefault(false);
    QWidget* systemRow = Panel(Padded(Row({Grow(m_system), choose}), 0));
    auto* buttons = new QDialogButtonBox;
    buttons->addButton("确定", QDialogButtonBox::AcceptRole);
    buttons->addButton("取消", QDialogButtonBox::RejectRole);

    QVBoxLayout* content = Column({
        m_introduction,
        Form({{"转换方式：", m_kind}, {"目标坐标系：", systemRow}, {"T47 参数：", m_t47}}),
    });
    if (recommendation)
        content->addLayout(offer(*recommendation));
    content->addStretch();
    content->addWidget(buttons);
    setLayout(content);

    connect(m_kind, &QComboBox::currentIndexChanged, this, [this, systemRow] {
        systemRow->setEnabled(!usesT47());
        m_t47->setEnabled(usesT47());
    });
    for (const auto changed : {&PathField::pathChanged, &PathField::pathChosen})
        connect(m_t47, changed, this, [this] { m_kept.renew(m_keptT47); });
    connect(&m_kept, &KeptValues::takenOver, this, &KmlTargetDialog::takenOver);
    connect(choose, &QPushButton::clicked, this, &KmlTargetDialog::chooseSystem);
    connect(buttons, &QDialogButtonBox::accepted, this, &KmlTargetDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

QLayout* KmlTargetDialog::offer(const DeVozService::KmlCrsRecommendation& recommendation)
{
    auto* adopt = new QPushButton("直接采用推荐坐标系");
    adopt->setAutoDefault(false);
    connect(adopt, &QPushButton::clicked, this, [this, recommendation] {
        m_kind->setCurrentIndex(0);
        setSystem(recommendation.name, recommendation.code);
        accept();
    });
    const auto& [code, name, note] = recommendation;
    return Column({WrappedLabel(QString("推荐：%1（%2）\n%3").arg(name, code, note)),
                   Row({adopt, Stretch()})});
}

void KmlTargetDialog::preferT47()
{
    m_kind->setCurrentIndex(m_kind->findData(int(KmlTargetKind::LocalT47)));
    m_introduction->setText(
        "当前视图中的图层不在高斯投影坐标上，可能在地方坐标系中。请选择该坐标系的 T47 参数文件，KML 才能与它们重合。");
}

void KmlTargetDialog::noteT47Job(const JobData& job, const JobData& kml)
{
    m_keptT47->belongTo(job);
    m_kept.showData(kml);
}

bool KmlTargetDialog::usesT47() const
{
    return m_kind->currentData() == int(KmlTargetKind::LocalT47);
}

void KmlTargetDialog::chooseSystem()
{
    EpsgCoordinateSystemDialog chooser(this);
    if (chooser.exec() == Accepted)
        setSystem(chooser.selectedName(), chooser.selectedAuthorityCode());
}

void KmlTargetDialog::setSystem(const QString& name, const QString& code)
{
    m_code = code;
    m_system->setText(QString("%1（%2）").arg(name, code));
}

void KmlTargetDialog::accept()
{
    if (usesT47() && !QFileInfo::exists(CleanLayerPath(m_t47->path())))
        QMessageBox::warning(this, windowTitle(), "请选择存在的 T47 参数文件。");
    else if (!usesT47() && m_code.isEmpty())
        QMessageBox::warning(this, windowTitle(), "请选择目标 EPSG 坐标系。");
    else {
        if (usesT47())
            m_kept.noteResult();
        QDialog::accept();
    }
}

JqDomain::KmlImportRequest KmlTargetDialog::request(const std::string& kmlPath) const
{
    if (usesT47())
        return {kmlPath, KmlTargetKind::LocalT47, {}, CleanLayerPath(m_t47->path()).toStdString()};
    return {kmlPath, KmlTargetKind::StandardCrs, m_code.toStdString(), {}};
}

} // namespace Terrolan
