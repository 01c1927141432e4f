#include "levelling/TriangleHeightSingleDialog.h"

#include "forms/ErrorLabel.h"
#include "forms/Layouts.h"
#include "levelling/RefractionBox.h"
#include "levelling/TriangleHeightWorkflow.h"
#include "text/AngleText.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QPushButton>

#include <optional>

namespace Jq {
namespace {

using namespace RoVuzizUi;

constexpr double TallestTripod = 100;

/// A digit that would exceed the maximum isn't taken: of 1500, typed in millimetres, 15 would stay.
QDoubleSpinBox* MakeLengthBox(double maximum, double step)
{
    auto* box = new QDoubleSpinBox;
    box->setDecimals(4);
    box->setRange(0, maximum);
    box->setSingleStep(step);
    box->setSuffix(" m");
    return box;
}

QLineEdit* MakeResultEdit()
{
    auto* edit = new QLineEdit;
    edit->setReadOnly(true);
    edit->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    return edit;
}

} // namespace

struct TriangleHeightSingleDialog::Impl {
    QLineEdit* zenith = new QLineEdit("90:00:00");
    QDoubleSpinBox* slope = MakeLengthBox(10000000, 1);
    QDoubleSpinBox* instrumentHeight = MakeLengthBox(100000, 0.1);
    QDoubleSpinBox* prismHeight = MakeLengthBox(100000, 0.1);
    RefractionBox* refraction = new RefractionBox(0.14);
    QLineEdit* distance = MakeResultEdit();
    QLineEdit* height = MakeResultEdit();
    ErrorLabel* error = new ErrorLabel;
    QPushButton* calculate = new QPushButton("计算");
    QPushButton* close = new QPushButton("关闭");

    std::optional<double> zenithDegrees() const
    {
        double degrees = 0;
        if (!JqShared::ParseDmsAngle(zenith->text().toStdString(), degrees))
            return std::nullopt;
        return degrees;
    }

    /// Empty when `request` may be called.
    QString inputError() const
    {
        const auto degrees = zenithDegrees();
        if (!degrees)
            return "天顶距格式不正确，请输入十进制度、度:分:秒或度°分′秒″。";
        if (*degrees < 0 || *degrees > 180)
            return "天顶距必须在 0° 至 180° 之间。";
        if (std::max(instrumentHeight->value(), prismHeight->value()) > TallestTripod)
            return "仪器高和棱镜高以米为单位，不会超过 100 m，请核对。";
        return slope->value() > 0 ? "" : "斜距必须大于 0。";
    }

    JqDomain::TriangleHeightSingleRequest request() const
    {
        return {.zenithAngle = JqShared::DegreesToPackedDms(*zenithDegrees()),
                .slopeDistance = slope->value(),
                .instrumentHeight = instrumentHeight->value(),
                .targetHeight = prismHeight->value(),
                .correction = refraction->correction()};
    }
};

TriangleHeightSingleDialog::TriangleHeightSingleDialog(QWidget* parent)
    : QDialog(parent), m(std::make_unique<Impl>())
{
    m->zenith->setInputMethodHints(Qt::ImhPreferNumbers);
    setWindowTitle("三角高程单点计算");
    m->zenith->setPlaceholderText("如 90.5、90:30:00 或 90°30′00″");
    m->zenith->setToolTip("支持十进制度、度:分:秒、度°分′秒″三种格式");

    auto* observed = Form({
        {"天顶距:", m->zenith},
        {"斜距:", m->slope},
        {"仪器高:", m->instrumentHeight},
        {"棱镜高:", m->prismHeight},
        {"折光系数:", m->refraction},
    });
    auto* computed = Form({{"平距 (m):", m->distance}, {"高差 (m):", m->height}});
    auto* page = Column({
        Group("观测数据", observed),
        Group("计算结果", computed),
        m->error,
        Row({m->calculate, Stretch(), m->close}),
    });
    setLayout(Padded(page, 12, 10));
    m->calculate->setDefault(true);
    m->zenith->selectAll(); // it has the focus first, so that what is typed replaces it
    resize(460, 330);

    const auto clear = [this] { clearResult(); };
    connect(m->zenith, &QLineEdit::textChanged, this, clear);
    for (auto* box : {m->slope, m->instrumentHeight, m->prismHeight})
        connect(box, &QDoubleSpinBox::valueChanged, this, clear);
    connect(m->refraction, &QComboBox::currentIndexChanged, this, clear);
    connect(m->calculate, &QPushButton::clicked, this, &TriangleHeightSingleDialog::onCalculate);
    connect(m->close, &QPushButton::clicked, this, &QDialog::close);
}

TriangleHeightSingleDialog::~TriangleHeightSingleDialog() = default;

void TriangleHeightSingleDialog::onCalculate()
{
    if (const QString error = m->inputError(); !error.isEmpty())
        return showError(error);
    const auto result = JqWorkflow::TriangleHeightWorkflow::ComputeSingle(m->request());
    if (!result.success)
        return showError(ToQString(result.message));
    m->error->hide();
    m->distance->setText(FixedText(result.horizontalDistance, 4));
    m->height->setText(FixedText(result.heightDifference, 4));
}

void TriangleHeightSingleDialog::clearResult()
{
    m->distance->clear();
    m->height->clear();
    m->error->hide();
}

void TriangleHeightSingleDialog::showError(const QString& message)
{
    clearResult();
    m->error->showError(message);
}

} // namespace Jq
