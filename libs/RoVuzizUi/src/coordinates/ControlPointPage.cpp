#include "coordinates/ControlPointPage.h"

#include "app/LastDirectory.h"
#include "coordinates/ControlPointPlane.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/CoordinateTransformWorkflow.h"
#include "coordinates/DataPlace.h"
#include "coordinates/LegacyT47ParameterAlgorithm.h"
#include "coordinates/MeridianOfEasting.h"
#include "coordinates/ParameterSummary.h"
#include "coordinates/PointTables.h"
#include "coordinates/T47ParameterWorkflow.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "gnss/imports/NetworkImport.h"
#include "text/AngleText.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

#include <QHeaderView>
#include <QMessageBox>

namespace RoVuzizUi {

using namespace JqDomain;
using namespace JqAlgorithm;

namespace {

/// Known coordinates tell their plane's meridian: the one that is set, that of a zone, or a city's
/// own. Those of a site's own frame don't; there one that is set stays, unless the points lie too
/// far from it to be projected.
void SuggestMeridian(ParameterPanel& panel, const std::vector<T47ControlPoint>& points)
{
    constexpr double FarthestFromMeridian = 6;
    if (points.empty())
        return;
    const double latitude = points[0].B, longitude = points[0].L, easting = points[0].y;
    if (std::abs(latitude) > 90 || longitude < 0 || longitude > 180)
        return; // plane coordinates read as degrees, too
    double meridian = 0;
    const bool isSet = JqShared::IsValidCentralMeridianText(panel.centralMeridianText()) &&
                       JqShared::ReadCentralMeridian(panel.centralMeridianText(), meridian) &&
                       std::abs(longitude - meridian) <= FarthestFromMeridian;
    auto known = isSet ? MeridianOfKnownEasting(latitude, longitude, easting, meridian)
                       : MeridianOfEasting(latitude, longitude, easting);
    if (!known && panel.kind(ParameterPanel::Target) == CoordinateKind::Plane)
        known = MeridianOfTargetPlane(panel.kind(ParameterPanel::Source), points);
    const double ordinary = NearestThreeDegreeCentralMeridian(longitude);
    if (known || !isSet || meridian == ordinary)
        panel.setCentralMeridianText(JqShared::FormatDmsAngle(known.value_or(ordinary), 'E'));
}

/// That of the targets' plane when the panel shows another, which somebody typed.
std::optional<double> ContradictingMeridian(const ParameterPanel& panel,
                                            const std::vector<T47ControlPoint>& points)
{
    constexpr double Minute = 1 / 60.; // a city's own needn't be a whole one
    const auto known = panel.kind(ParameterPanel::Target) == CoordinateKind::Plane
                           ? MeridianOfTargetPlane(panel.kind(ParameterPanel::Source), points)
                           : std::nullopt;
    double shown = 0;
    return known && JqShared::ReadCentralMeridian(panel.centralMeridianText(), shown) &&
                   std::abs(*known - shown) > 1.01 * Minute
               ? known
               : std::nullopt;
}

/// People fill in 0 where no height is known. The fit then takes the ground away.
bool LackTargetHeights(const ParameterPanel& panel, const std::vector<T47ControlPoint>& points)
{
    return panel.method() != T47CalculationMethod::Standard2000 &&
           panel.kind(ParameterPanel::Source) != CoordinateKind::Geocentric &&
           panel.kind(ParameterPanel::Target) == CoordinateKind::Plane &&
           std::ranges::all_of(points, [](const auto& point) { return point.h == 0; }) &&
           std::ranges::any_of(points, [](const auto& point) { return point.H != 0; });
}

T47SourceForm SourceFormOf(CoordinateKind kind, const std::vector<T47ControlPoint>& points)
{
    if (kind != CoordinateKind::Geodetic)
        return T47SourceForm::Numbers;
    const bool sexagesimal = std::ranges::any_of(points, [](const T47ControlPoint& point) {
        const QString texts = ToQString(point.latitudeText + point.longitudeText);
        return texts.contains(':') || texts.contains(u'°');
    });
    return sexagesimal ? T47SourceForm::AngleTexts : T47SourceForm::Degrees;
}

QStringList ResidualCaptions(const ParameterPanel& panel)
{
    if (panel.method() != T47CalculationMethod::SevenParameter)
        return {"Vx", "Vy", "Vz"};
    const auto& set = panel.parameters().set;
    if (set.model == ConversionModel::SevenParameter &&
        set.sevenParameterSpace == SevenParameterSpace::LegacyProjected)
        return {"V北(m)", "V东(m)", "V高(m)"};
    return {"V空间X(m)", "V空间Y(m)", "V空间Z(m)"};
}

} // namespace

ControlPointPage::ControlPointPage(const CoordinateContext& context, QWidget* parent)
    : QWidget(parent), m_context(context), m_table(new PointTable(ColumnCount))
{
    m_table->setObjectName("controlPointTable");
    m_table->setPlaceholderText(
        "请点击“导入控制点对”。\n每行一个点：点号、源坐标（3 列）、目标坐标（3 列）。");
    // Narrow enough for the residuals to be in view in a window of the usual size.
    for (int index = 0; const int width : {56, 70, 132, 132, 100, 116, 116, 100, 76, 76, 76})
        m_table->setColumnWidth(index++, width);
    auto* header = m_table->horizontalHeader();
    header->setSectionResizeMode(Name, QHeaderView::ResizeToContents);
    setLayout(Padded(RoVuzizUi::Column({m_table}), 6));

    connect(m_table, &PointTable::rowsAdded, this, [this](int first) {
        if (m_checkBoxesShown)
            setChecked(first, true);
    });
    connect(m_table, &PointTable::cellChanged, this, [this](int row, int column) {
        if (column >= Source && column < Residuals)
            m_table->setTexts(row, Residuals, TextRow(3));
    });
    connect(&context.panel, &ParameterPanel::conversionChanged, this, [this] {
        m_table->clearTexts(Residuals, 3);
        suggestMeridian();
    });
    connect(&context.panel, &ParameterPanel::parametersAdopted, this, &ControlPointPage::keepFit);
    connect(header, &QHeaderView::sectionClicked, this, [this](int section) {
        if (section == Enabled && m_checkBoxesShown)
            setChecked(0, m_table->anyRow([this](int row) { return !isChecked(row); }));
    });
}

bool ControlPointPage::hasNamedPoint() const
{
    return m_table->anyRow([this](int row) { return m_table->hasText(row, Name, 1); });
}

void ControlPointPage::setCheckBoxesShown(bool shown)
{
    m_checkBoxesShown = shown;
    for (int row = 0; row < m_table->rowCount(); ++row)
        m_table->setCellData(row, Enabled, Qt::CheckStateRole,
                             shown ? QVariant(Qt::Unchecked) : QVariant());
    m_table->setColumnWidth(Enabled, shown ? 56 : 100);
}

void ControlPointPage::refreshHeaders()
{
    const auto& panel = m_context.panel;
    m_table->setHorizontalHeaderLabels(
        QStringList{"启用", "点号"} + CoordinateCaptions(panel.kind(ParameterPanel::Source)) +
        CoordinateCaptions(panel.kind(ParameterPanel::Target)) + ResidualCaptions(panel));
    m_table->setLengthColumns(LengthColumns(panel.kind(ParameterPanel::Source), Source) +
                              LengthColumns(panel.kind(ParameterPanel::Target), Target));
    m_table->setToolTip(
        panel.method() == T47CalculationMethod::SevenParameter
            ? "七参数按 CGCS2000 椭球计算；经纬度和投影坐标的高程须为大地高，投影面高仅用于投影正反算。"
            : "");
}

bool ControlPointPage::isChecked(int row) const
{
    const auto* box = m_table->item(row, Enabled);
    return !box || box->checkState() != Qt::Unchecked;
}

void ControlPointPage::setChecked(int firstRow, bool checked)
{
    for (int row = firstRow; row < m_table->rowCount(); ++row)
        m_table->setCellData(row, Enabled, Qt::CheckStateRole,
                             checked ? Qt::Checked : Qt::Unchecked);
}

bool ControlPointPage::importControlPointPairs()
{
    auto& [panel, log] = m_context;
    const QString path = ChooseOpenFile(this, {"选择 T47 控制点文件",
                                               "控制点文件 (*.xlsx *.csv *.txt);;所有文件 (*.*)",
                                               "T47ControlPointFile"});
    if (path.isEmpty())
        return false;
    const bool seven = panel.method() == T47CalculationMethod::SevenParameter;
    const bool isFromDegrees =
        !seven && panel.kind(ParameterPanel::Source) == CoordinateKind::Geodetic;
    const auto file = JqWorkflow::CoordinateTransformWorkflow::ReadTable(
        ToUtf8StdString(path),
        isFromDegrees ? std::optional(CoordinateKind::Geodetic) : std::nullopt);
    if (!file.success) {
        log.appendError(QString("控制点对导入失败：%1").arg(ToQString(file.message)));
        return false;
    }
    const auto source = panel.notationOf(ParameterPanel::Source, file.cells, 1);
    const auto pairs = SelectControlPointPairs(
        file.cells, source, panel.notationOf(ParameterPanel::Target, file.cells, 4));
    if (pairs.rows.empty()) {
        log.appendError(
            QString(
                "控制点对按“%1”读取无有效行，表格保持不变：每行要有点号、三个源坐标和三个目标坐标，没有已知高程时填源高程；也请核对源坐标类型和目标坐标类型")
                .arg(panel.kindNames()));
        return false;
    }
    if (seven) {
        log.appendLog(panel.detectKind(ParameterPanel::Source, file.cells, 1));
        log.appendLog(panel.detectKind(ParameterPanel::Target, file.cells, 4));
    }
    JqShared::FollowInput(path, "T47ParameterSave");
    showPairs(pairs.rows);
    m_hasNewPoints = true;
    m_hasMeridianOfFile = false;
    m_file = path;
    panel.jobs().showData(jobData(), ParameterJobs::Fit);
    suggestMeridian();
    const auto points = collectControlPoints().points;
    settleHeight(points);
    settlePlane(points);
    log.appendLog(QString("控制点对已导入：%1").arg(path));
    m_context.report(file.notes);
    if (pairs.skipped > 0)
        log.appendError(QString("已跳过 %1 行无法读取的数据").arg(pairs.skipped));
    if (!seven && JqIO::Gnss::RepeatsEllipsoidalHeights(file.cells))
        log.appendError("目标高程是大地高，不是已知高程：由它求得的参数不转换高程");
    return true;
}

/// Once for each file, when its points are known to be latitudes: people also choose their kind
/// after the import.
void ControlPointPage::suggestMeridian()
{
    const auto& panel = m_context.panel;
    if (m_table->rowCount() > 0 && panel.kind(ParameterPanel::Source) == CoordinateKind::Geodetic &&
        std::exchange(m_hasNewPoints, false))
        SuggestMeridian(m_context.panel, collectControlPoints().points);
}

void ControlPointPage::showPairs(const TextRows& pairs)
{
    TextRows shown = pairs;
    for (auto& row : shown)
        row.resize(Residuals - Name);
    m_table->setRows(shown, Name);
    for (int row = 0; m_checkBoxesShown && row < m_table->rowCount(); ++row) {
        if (!IsPairEnabled(pairs[row]))
            m_table->setCellData(row, Enabled, Qt::CheckStateRole, Qt::Unchecked);
    }
}

TextRows ControlPointPage::enabledPoints() const
{
    TextRows points;
    for (int row = 0; row < m_table->rowCount(); ++row) {
        if (isChecked(row) && m_table->hasText(row, Name, 1))
            points.push_back(m_table->texts(row, Name, Residuals - Name));
    }
    return points;
}

ControlPointPage::Collected ControlPointPage::collectControlPoints() const
{
    Collected collected;
    for (int row = 0; row < m_table->rowCount(); ++row) {
        const auto cells = m_table->texts(row, 0, Residuals);
        if (!isChecked(row) || cells[Name].empty())
            continue;
        const auto source =
            ReadPoint(cells, Source, m_context.panel.notation(ParameterPanel::Source));
        const auto target =
            ReadPoint(cells, Target, m_context.panel.notation(ParameterPanel::Target));
        if (!source)
            return {.error = QString("控制点表第 %1 行源坐标无效").arg(row + 1)};
        if (!target)
            return {.error = QString("控制点表第 %1 行目标坐标无效").arg(row + 1)};
        collected.points.push_back({cells[Name], cells[Source], cells[Source + 1], source.point.x,
                                    source.point.y, source.point.z, target.point.x, target.point.y,
                                    target.point.z});
        collected.rows.push_back(row);
    }
    if (collected.points.empty() && m_table->rowCount() > 0)
        collected.error = m_table->anyRow([this](int row) { return isChecked(row); })
                              ? "控制点表点号为空，请先填写点号。"
                              : "控制点表没有勾选可用行，请先勾选至少一行控制点。";
    return collected;
}

T47CalculationRequest ControlPointPage::makeRequest(const Collected& collected) const
{
    const auto& panel = m_context.panel;
    return {.useDefaultPoints = collected.points.empty(),
            .points = collected.points,
            .method = panel.method(),
            .heightFittingType = panel.heightFittingType(),
            .sourceForm = SourceFormOf(panel.kind(ParameterPanel::Source), collected.points),
            .centralMeridianText = panel.centralMeridianText(),
            .projectionHeight = panel.projectionHeight(),
            .sourceKind = panel.kind(ParameterPanel::Source),
            .targetKind = panel.kind(ParameterPanel::Target)};
}

void ControlPointPage::calculateT47Parameters()
{
    auto& panel = m_context.panel;
    const Collected collected = collectControlPoints();
    if (!collected.error.isEmpty())
        return refuse("无法计算", collected.error);
    const auto shortage = ControlPointShortageMessage(panel.method(), panel.heightFittingType(),
                                                      collected.points.size());
    if (!shortage.empty())
        return refuse("控制点不足", ToQString(shortage));

    panel.jobs().showData(jobData(), ParameterJobs::Fit);
    restoreMeridian(collected.points);
    settleHeight(collected.points);
    const auto result = JqWorkflow::T47ParameterWorkflow::Calculate(makeRequest(collected));
    m_table->clearTexts(Residuals, 3);
    if (!result.success || !result.parameters.IsUsable())
        return refuse(
            "计算失败",
            QString("T47 参数计算失败：%1").arg(ToQString(ExplainT47Failure(result.message))));
    const bool stretches = panel.method() == T47CalculationMethod::FourParameter &&
                           StretchesLengths(result.parameters.forward);
    const double errorOfLastSet =
        panel.jobs().isSetTakenOver()
            ? HUGE_VAL
            : LargestError(panel.lastAdopted().set, panel.kind(ParameterPanel::Source),
                           panel.kind(ParameterPanel::Target), collected.points);
    const bool isPlain = panel.method() == T47CalculationMethod::Standard2000;
    if (!isPlain && !stretches)
        noteFit(collected.points);
    panel.adoptFit(result.parameters, isPlain ? "标准2000" : m_file, jobData(), targetData());
    for (std::size_t i = 0; i < result.residuals.size(); ++i) {
        const auto& residual = result.residuals[i];
        m_table->setTexts(
            collected.rows.at(i), Residuals,
            FormatPoint({residual.dx, residual.dy, residual.dh}, CoordinateKind::Plane));
    }
    m_context.log.appendLog("T47 参数计算已执行：" + ToQString(result.message) +
                            panel.jobs().madeWith());
    checkResiduals(result.residuals, errorOfLastSet);
    if (LackTargetHeights(panel, collected.points))
        m_context.log.appendError(
            "目标高程都是 0，用这组参数转换得到的高程不可用。没有已知高程时，请把目标高程填成与源高程相同，再重新计算");
    if (stretches)
        m_context.log.appendError(
            QString("比例因子 K=%1 与 1 相差过大，请核对控制点的点名、坐标列和角度写法")
                .arg(FixedText(result.parameters.forward.Km, 6)));
}

/// As far as the points tell it, and nobody typed another since the file was read.
void ControlPointPage::restoreMeridian(const std::vector<T47ControlPoint>& points)
{
    auto& panel = m_context.panel;
    if (std::exchange(m_hasMeridianOfFile, false) &&
        panel.method() != T47CalculationMethod::Standard2000 &&
        panel.kind(ParameterPanel::Source) == CoordinateKind::Geodetic &&
        panel.centralMeridianText() == panel.lastAdopted().plane.centralMeridianText)
        SuggestMeridian(panel, points);
}

/// The lengths between known points tell whether a height that another job left is theirs, too.
void ControlPointPage::settleHeight(const std::vector<T47ControlPoint>& points)
{
    auto& panel = m_context.panel;
    const auto source = panel.kind(ParameterPanel::Source);
    if (source == CoordinateKind::Plane ||
        panel.kind(ParameterPanel::Target) != CoordinateKind::Plane ||
        !panel.jobs().isHeightTakenOver())
        return;
    if (const auto height = HeightOfTargetLengths(panel.centralMeridianText(),
                                                  panel.projectionHeight(), source, points))
        panel.setProjectionHeight(*height);
}

/// A height fit that only came with another set may not suit these points, and their heights tell.
/// Where that set was as good as the new one, it was theirs. Else a point may be wrong.
void ControlPointPage::checkResiduals(const std::vector<T47Residual>& residuals,
                                      double errorOfLastSet)
{
    constexpr double LargestExpected = 0.05; // metres
    constexpr double LargestOfOldNetworks = 0.3;
    auto& [panel, log] = m_context;
    double largest = 0, error = 0;
    std::string worst;
    for (const auto& [name, dx, dy, dh] : residuals) {
        largest = std::max(largest, std::abs(dh));
        if (const double size = std::hypot(dx, dy, dh); size > error) {
            error = size;
            worst = name;
        }
    }
    if (panel.method() == T47CalculationMethod::FourParameter && !panel.hasUserChosenHeightFit() &&
        largest > LargestExpected && errorOfLastSet > error + LargestExpected)
        log.appendWarning(QString("高程残差最大 %1 m，而高程拟合“%2”是随上次的参数来的，请核对")
                              .arg(FixedText(largest, 2), panel.heightFitName()));
    else if (error > LargestOfOldNetworks && panel.method() != T47CalculationMethod::Standard2000)
        log.appendWarning(QString("控制点的残差最大 %1 m（%2），请检查各点的点名和坐标")
                              .arg(FixedText(error, 2), ToQString(worst)));
}

JobData ControlPointPage::jobData() const
{
    JobData job = m_context.panel.jobs().dataOf(m_file, m_table->rows(Residuals), Source);
    if (job.isKnown() && !job.places[0].metres)
        for (const auto& target : targetData().places)
            job.places[0].metres = target.metres; // they tell, too
    return job;
}

JobData ControlPointPage::targetData() const
{
    return m_context.panel.jobs().dataOf(m_file, m_table->rows(Residuals), Target,
                                         ParameterPanel::Target);
}

/// The points may say themselves whether the panel's plane is theirs: no residual does. Gives the
/// height on which they lie when it is another.
std::optional<double> ControlPointPage::settlePlane(const std::vector<T47ControlPoint>& points)
{
    auto& panel = m_context.panel;
    const auto source = panel.kind(ParameterPanel::Source);
    const auto target = panel.kind(ParameterPanel::Target);
    std::optional<double> known;
    if (source != CoordinateKind::Plane && target == CoordinateKind::Plane)
        known = HeightOfTargetPlane(panel.centralMeridianText(), source, points);
    const double difference = known ? std::abs(*known - panel.projectionHeight()) : HUGE_VAL;
    // A set that was made here leads to them whatever its plane was.
    const auto& [set, plane] = panel.lastAdopted();
    const bool isOfOtherSet = panel.shownPlane() == plane && panel.jobs().isSetTakenOver();
    if (difference < 10 || (isOfOtherSet && LeadsToTarget(set, source, target, points))) {
        panel.jobs().confirmMeridian();
        panel.jobs().confirmHeight();
    }
    // A frame that is shifted to the north looks like a higher plane, but for its lengths.
    const bool isShifted =
        known && HeightOfTargetLengths(panel.centralMeridianText(), *known, source, points) ==
                     panel.projectionHeight();
    // Points move by half as much. A phone's or a free network's position may be off.
    return difference > 60 && !isShifted ? known : std::nullopt;
}

void ControlPointPage::noteFit(const std::vector<T47ControlPoint>& points)
{
    auto& [panel, log] = m_context;
    if (const auto meridian = ContradictingMeridian(panel, points))
        log.appendError(QString("中央子午线是 %1，而控制点的目标坐标在 %2 的投影面上，请核对")
                            .arg(ToQString(panel.centralMeridianText()),
                                 ToQString(JqShared::FormatDmsAngle(*meridian, 'E'))));
    else if (const auto height = settlePlane(points))
        log.appendError(QString("投影面高是 %1 m，而控制点的目标坐标约在 %2 m 的投影面上，请核对")
                            .arg(std::round(panel.projectionHeight()))
                            .arg(std::round(*height) + 0.0));
    else
        panel.jobs().noteResult(jobData(), ParameterJobs::Fit);
}

bool ControlPointPage::isFitOutdated() const
{
    const auto& panel = m_context.panel;
    const TextRows points = enabledPoints();
    return panel.parameters() && panel.method() != T47CalculationMethod::Standard2000 &&
           !points.empty() && points != m_pointsOfSet;
}

void ControlPointPage::keepFit()
{
    m_pointsOfSet = enabledPoints();
}

/// No set then converts: the table isn't that of an earlier one. The plain projection needs no
/// table.
void ControlPointPage::refuse(const QString& title, const QString& message)
{
    auto& panel = m_context.panel;
    panel.resetParameters();
    if (!panel.parameters())
        panel.showResultText(message);
    m_context.log.appendError(message);
    QMessageBox::warning(this, title, message);
}

} // namespace RoVuzizUi
