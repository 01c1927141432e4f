#include "coordinates/ParameterPanel.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/ParameterJobs.h"
#include "coordinates/ParameterSummary.h"
#include "coordinates/T47Transformer.h"
#include "forms/CentralMeridianEdit.h"
#include "forms/Layouts.h"
#include "gnss/imports/NetworkImport.h"
#include "text/AngleText.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

#include <QButtonGroup>
#include <QComboBox>
#include <QDoubleValidator>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRadioButton>

namespace RoVuzizUi {

using namespace JqDomain;
using namespace JqAlgorithm;

namespace {

/// The buttons' ids are the kinds' numbers.
QGroupBox* MakeKindGroup(const QString& title, QButtonGroup& choice, CoordinateKind initial)
{
    auto* buttons = Padded(Column({}), 6, 2);
    for (const auto& [kind, caption] : {std::pair{CoordinateKind::Geocentric, "空间直角坐标"},
                                        {CoordinateKind::Geodetic, "大地坐标"},
                                        {CoordinateKind::Plane, "投影坐标"}}) {
        auto* button = new QRadioButton(caption);
        button->setChecked(kind == initial);
        choice.addButton(button, int(kind));
        buttons->addWidget(button);
    }
    return Group(title, buttons);
}

/// A cell that was copied from a spreadsheet ends with a line break.
class PastedNumberValidator : public QDoubleValidator {
public:
    using QDoubleValidator::QDoubleValidator;

    State validate(QString& text, int& cursor) const override
    {
        text = text.trimmed();
        cursor = std::min(cursor, int(text.size()));
        return QDoubleValidator::validate(text, cursor);
    }
};

} // namespace

QLineEdit* MakeProjectionHeightEdit()
{
    auto* edit = new QLineEdit("0.0000");
    auto* validator = new PastedNumberValidator(-99999, 99999, 4, edit);
    validator->setNotation(QDoubleValidator::StandardNotation);
    // A typed "1,000" would pass the validator and then read as no number.
    QLocale plain = QLocale::c();
    plain.setNumberOptions(QLocale::RejectGroupSeparator);
    validator->setLocale(plain);
    edit->setValidator(validator);
    return edit;
}

QStringList CoordinateCaptions(CoordinateKind kind)
{
    const auto captions = CoordinateColumnHeaders(kind);
    return {ToQString(captions[0]), ToQString(captions[1]), ToQString(captions[2])};
}

QList<int> LengthColumns(CoordinateKind kind, int first)
{
    return kind == CoordinateKind::Geodetic ? QList{first + 2} : QList{first, first + 1, first + 2};
}

struct ParameterPanel::Impl {
    QLineEdit* parameterFileEdit = new QLineEdit;
    QLineEdit* centralMeridianEdit = MakeCentralMeridianEdit();
    QLineEdit* projectionHeightEdit = MakeProjectionHeightEdit();
    QComboBox* modelCombo = new QComboBox;
    QComboBox* heightFitCombo = new QComboBox;
    QPlainTextEdit* parameterResultText = new QPlainTextEdit;
    QButtonGroup kindRadios[2];
    std::unique_ptr<ParameterJobs> jobs;

    KnownParameters known;
    KnownParameters lastAdopted; ///< outlives `known`
    QString withheld;
    T47ParameterSet projectSet;
    bool filling = false; ///< the fields don't all belong to the same set yet
    bool hasUserChosenHeightFit = true;

    /// What `answer` was given for.
    ShownConversion shown;
    ParameterAnswer answer;

    ShownConversion readFields() const
    {
        return {.method = T47CalculationMethod(modelCombo->currentIndex()),
                .heightFitting = heightFitCombo->currentIndex(),
                .plane = {ToUtf8StdString(centralMeridianEdit->text().trimmed()),
                          ReadNumberCell(ToUtf8StdString(projectionHeightEdit->text()))},
                .source = CoordinateKind(kindRadios[Source].checkedId()),
                .target = CoordinateKind(kindRadios[Target].checkedId())};
    }
    ParameterAnswer answerFor(const ShownConversion& conversion) const
    {
        return withheld.isEmpty() ? ParametersFor(conversion, known)
                                  : ParameterAnswer{.refusal = ToUtf8StdString(withheld)};
    }
    QString summary() const
    {
        if (answer || !known.set.IsUsable())
            return ToQString(FormatParameterSummary(answer.set));
        const QString refusal = ToQString(answer.refusal);
        return answer.refusal == MissingMeridianMessage &&
                       shown.method != T47CalculationMethod::Standard2000
                   ? ToQString(FormatParameterSummary(known.set)) + "\n\n" + refusal
                   : refusal;
    }
};

ParameterPanel::ParameterPanel(QWidget* parent) : QWidget(parent), m(std::make_unique<Impl>())
{
    m->parameterFileEdit->setReadOnly(true);
    m->parameterFileEdit->setFocusPolicy(Qt::NoFocus);
    m->modelCombo->addItems({"四参", "七参", "标准2000"});
    m->heightFitCombo->addItems({"固定差", "平面拟合", "二次曲面拟合", "TGO拟合"});
    m->heightFitCombo->setCurrentIndex(HeightFittingType::Plane);
    m->jobs = std::make_unique<ParameterJobs>(
        *this, ParameterJobs::Fields{m->parameterFileEdit, m->centralMeridianEdit,
                                     m->projectionHeightEdit});
    m->parameterResultText->setReadOnly(true);
    m->parameterResultText->setMinimumHeight(30);

    auto* model = Form({
        {"中央子午线:", m->centralMeridianEdit},
        {"投影面高:", m->projectionHeightEdit},
        {"转换模型:", m->modelCombo},
        {"高程拟合:", m->heightFitCombo},
    });
    auto* all = Column({
        Group("参数文件", Padded(Column({m->parameterFileEdit}), 6)),
        Group("参数模型", Padded(model, 6, 6)),
        Row({MakeKindGroup("源坐标类型", m->kindRadios[Source], CoordinateKind::Geodetic),
             MakeKindGroup("目标坐标类型", m->kindRadios[Target], CoordinateKind::Plane)}),
        Grow(Group("参数结果", Padded(Column({m->parameterResultText}), 4))),
    });
    setLayout(Padded(all, 0, 6));

    for (auto* box : {m->modelCombo, m->heightFitCombo})
        connect(box, &QComboBox::currentIndexChanged, this, &ParameterPanel::refresh);
    connect(m->heightFitCombo, &QComboBox::currentIndexChanged, this,
            [this] { m->hasUserChosenHeightFit = !m->filling; });
    connect(m->heightFitCombo, &QComboBox::activated, this,
            [this] { m->hasUserChosenHeightFit = true; }); // the same, too
    for (auto* edit : {m->centralMeridianEdit, m->projectionHeightEdit})
        connect(edit, &QLineEdit::textChanged, this, &ParameterPanel::onPlaneEdited);
    for (auto& radios : m->kindRadios)
        connect(&radios, &QButtonGroup::idToggled, this, &ParameterPanel::refresh);
    refresh();
}

ParameterPanel::~ParameterPanel() = default;

const ParameterAnswer& ParameterPanel::parameters() const
{
    return m->answer;
}

ParameterAnswer ParameterPanel::planeParameters() const
{
    auto conversion = m->shown;
    conversion.source = conversion.target = CoordinateKind::Plane;
    return m->answerFor(conversion);
}

ParameterJobs& ParameterPanel::jobs() const
{
    return *m->jobs;
}

const KnownParameters& ParameterPanel::lastAdopted() const
{
    return m->lastAdopted;
}

void ParameterPanel::withholdParameters(const QString& reason)
{
    m->withheld = reason;
    refresh();
}

bool ParameterPanel::parametersPending() const
{
    return m->answer && m->answer.set != m->projectSet;
}

bool ParameterPanel::showsProjectSet() const
{
    return m->answer && m->answer.set == m->projectSet;
}

void ParameterPanel::noteProjectParameters()
{
    m->projectSet = m->answer ? m->answer.set : m->known.set;
    emit stateChanged();
}

void ParameterPanel::adoptParameters(const T47ParameterSet& set)
{
    m->filling = true;
    m->modelCombo->setCurrentIndex(ModelIndexOf(set));
    m->heightFitCombo->setCurrentIndex(HeightFittingIndexOf(set));
    // The field's mask takes only the complete text, and files also have shorter ones.
    if (double degrees = 0;
        HasCentralMeridian(set) && JqShared::ReadCentralMeridian(set.centralMeridianText, degrees))
        m->centralMeridianEdit->setText(
            ToQString(JqShared::FormatDmsAngle(std::abs(degrees), 'E')));
    m->projectionHeightEdit->setText(FixedText(set.projectionHeight, 4));
    m->filling = false;
    m->known = m->lastAdopted = {set, m->readFields().plane};
    emit parametersAdopted();
    emit parametersChanged();
    refresh();
    showResultText(m->summary());
}

void ParameterPanel::adoptFit(const T47ParameterSet& set, const QString& file,
                              const JobData& source, const JobData& target)
{
    adoptParameters(set);
    m->jobs->adoptFit(file, source, target);
    setParameterFile(m->jobs->setName() + "（计算所得，尚未保存）");
}

void ParameterPanel::resetParameters()
{
    m->known = {};
    m->jobs->dropSet();
    setParameterFile({});
    emit parametersChanged();
    refresh();
    showResultText(m->summary());
}

void ParameterPanel::showResultText(const QString& text)
{
    m->parameterResultText->setPlainText(text);
}

QString ParameterPanel::parameterFile() const
{
    return m->parameterFileEdit->text();
}

void ParameterPanel::setParameterFile(const QString& path)
{
    m->parameterFileEdit->setText(path);
    m->parameterFileEdit->setToolTip(path);
}

T47CalculationMethod ParameterPanel::method() const
{
    return T47CalculationMethod(m->modelCombo->currentIndex());
}

void ParameterPanel::setMethod(T47CalculationMethod method)
{
    m->modelCombo->setCurrentIndex(int(method));
}

int ParameterPanel::heightFittingType() const
{
    return m->heightFitCombo->currentIndex();
}

QString ParameterPanel::heightFitName() const
{
    return m->heightFitCombo->currentText();
}

bool ParameterPanel::hasUserChosenHeightFit() const
{
    return m->hasUserChosenHeightFit;
}

ShownPlane ParameterPanel::shownPlane() const
{
    return m->readFields().plane;
}

std::string ParameterPanel::centralMeridianText() const
{
    return ToUtf8StdString(m->centralMeridianEdit->text().trimmed());
}

void ParameterPanel::setCentralMeridianText(const std::string& text)
{
    m->centralMeridianEdit->setText(ToQString(text));
    m->jobs->confirmMeridian();
}

double ParameterPanel::projectionHeight() const
{
    return m->readFields().plane.projectionHeight.value_or(0);
}

void ParameterPanel::setProjectionHeight(double height)
{
    m->projectionHeightEdit->setText(FixedText(height, 4));
    m->jobs->confirmHeight();
}

CoordinateKind ParameterPanel::kind(Side side) const
{
    return CoordinateKind(m->kindRadios[side].checkedId());
}

void ParameterPanel::setKind(Side side, CoordinateKind kind)
{
    m->kindRadios[side].button(int(kind))->setChecked(true);
}

QStringList ParameterPanel::resultCaptions(bool inverse) const
{
    QStringList captions = CoordinateCaptions(kind(Target));
    const auto& set = m->answer.set;
    if (m->answer && (IsGeocentricModel(set) || !ChangesHeights(set)) &&
        kind(Source) != CoordinateKind::Plane && kind(Target) == CoordinateKind::Plane)
        captions.back() = JqIO::Gnss::EllipsoidalHeightColumn;
    if (inverse) {
        captions[0] += "（反算）";
        captions[1] += "（反算）";
    }
    return captions;
}

std::optional<Way> ParameterPanel::way() const
{
    return m->answer ? WayOfKinds(m->answer.set, kind(Source), kind(Target)) : std::nullopt;
}

bool ParameterPanel::leadsBack(bool isInverseButton) const
{
    const auto asked = way();
    return asked && asked->isCertain ? asked->isBack : isInverseButton;
}

QString ParameterPanel::kindNames() const
{
    return m->kindRadios[Source].checkedButton()->text() + " → " +
           m->kindRadios[Target].checkedButton()->text();
}

QString ParameterPanel::doubtAboutKind(const JobData& points, bool areConverted) const
{
    if (!points.isKnown())
        return {};
    const bool areMetres = bool(points.places[0].metres);
    if (areMetres && !areConverted && kind(Source) == CoordinateKind::Geodetic)
        return "计算点像是平面坐标，而源坐标类型是大地坐标，请核对";
    if (!areMetres && kind(Source) == CoordinateKind::Plane)
        return "计算点像是经纬度，而源坐标类型是投影坐标，请核对";
    return {};
}

PointNotation ParameterPanel::notation(Side side) const
{
    return {kind(side), method() == T47CalculationMethod::SevenParameter};
}

PointNotation ParameterPanel::notationOf(Side side, const TextRows& rows, int firstColumn) const
{
    PointNotation chosen = notation(side);
    if (method() == T47CalculationMethod::SevenParameter)
        chosen.kind = DetectTableCoordinateKind(rows, firstColumn).value_or(chosen.kind);
    return chosen;
}

QString ParameterPanel::detectKind(Side side, const TextRows& rows, int firstColumn)
{
    const auto detected = DetectTableCoordinateKind(rows, firstColumn);
    const QString sideWord = side == Source ? "源" : "目标";
    if (!detected)
        return sideWord + "坐标类型不明确或混合，保留当前单选组，请核对";
    setKind(side, *detected);
    return sideWord + "坐标自动识别为：" + m->kindRadios[side].checkedButton()->text();
}

void ParameterPanel::onPlaneEdited()
{
    if (m->filling)
        return;
    emit parametersChanged();
    refresh();
}

void ParameterPanel::refresh()
{
    if (m->filling)
        return;
    m->heightFitCombo->setEnabled(method() == T47CalculationMethod::FourParameter);
    const auto shown = m->readFields();
    auto answer = m->answerFor(shown);
    const bool sameAnswer = answer == m->answer;
    if (!sameAnswer || shown != m->shown) {
        m->shown = shown;
        m->answer = std::move(answer);
        if (!sameAnswer)
            showResultText(m->summary());
        m->jobs->refresh();
        emit conversionChanged();
    }
    emit stateChanged();
}

} // namespace RoVuzizUi
