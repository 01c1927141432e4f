#pragma once

#include "coordinates/ParameterChoice.h"
#include "coordinates/PointTableRecords.h"
#include "forms/JobData.h"

#include <QWidget>

#include <memory>

class QLineEdit;

namespace RoVuzizUi {

/// A field for a projection height in metres, starting at 0.
QLineEdit* MakeProjectionHeightEdit();

/// The captions of a kind's three values.
QStringList CoordinateCaptions(JqDomain::CoordinateKind kind);

/// The left side of a coordinate window: the current T47 set with its file, model, plane and
/// summary, and the kinds of source and target coordinates.
class ParameterPanel : public QWidget {
    Q_OBJECT
public:
    enum Side { Source, Target };

    explicit ParameterPanel(QWidget* parent = nullptr);
    ~ParameterPanel() override;

    /// The set that converts exactly what is shown here, or the reason why none does. Whoever
    /// converts or saves asks here, once for all points.
    const JqAlgorithm::ParameterAnswer& parameters() const;
    /// The same from plane to plane, whatever kinds are shown.
    JqAlgorithm::ParameterAnswer planeParameters() const;
    /// The set that was calculated or loaded last, with its plane as shown then. It needn't convert
    /// what is shown now; after a refused calculation it converts nothing.
    const JqAlgorithm::KnownParameters& lastAdopted() const;
    /// Refuses every conversion with this reason, until called with an empty one.
    void withholdParameters(const QString& reason);

    /// Whether `parameters` is another set than the project's.
    bool parametersPending() const;
    /// Whether the set that was adopted last is the project's.
    bool showsProjectSet() const;
    /// Says that the project now holds this set.
    void noteProjectParameters();

    /// Makes a set the current one and shows it, with its meridian if it has one. It belongs to the
    /// data from which it was calculated.
    void adoptParameters(const JqDomain::T47ParameterSet& set, const JobData& job);
    /// The same for one that was read from a file, and may have served a job before.
    void adoptFile(const QString& path, const JqDomain::T47ParameterSet& set,
                   const JobData& job = {});
    /// Back to having no set; the fields stay.
    void resetParameters();
    /// Shows another text in place of the summary.
    void showResultText(const QString& text);

    QString parameterFile() const;
    void setParameterFile(const QString& path);

    JqDomain::T47CalculationMethod method() const;
    void setMethod(JqDomain::T47CalculationMethod method);
    int heightFittingType() const;

    JqAlgorithm::ShownPlane shownPlane() const;
    std::string centralMeridianText() const;
    /// Whoever sets the meridian or the height knows them of the data that are shown.
    void setCentralMeridianText(const std::string& text);
    /// 0 when the field holds no number.
    double projectionHeight() const;
    void setProjectionHeight(double height);

    JqDomain::CoordinateKind kind(Side side) const;
    void setKind(Side side, JqDomain::CoordinateKind kind);
    /// The captions of what a conversion gives. Ellipsoidal heights that the set leaves as they are
    /// have the name by which all programs know them as such. What the inverse gives can look like
    /// the forward result, so it is named.
    QStringList resultCaptions(bool inverse) const;
    /// "大地坐标 → 投影坐标"
    QString kindNames() const;
    /// How that side's cells are read: with seven parameters angles are read strictly.
    JqDomain::PointNotation notation(Side side) const;
    /// How three columns of a file are read: with seven parameters the kind is what they show.
    JqDomain::PointNotation notationOf(Side side, const JqDomain::TextRows& rows,
                                       int firstColumn) const;
    /// Chooses the kind that three columns of a file show; gives the sentence for the log.
    QString detectKind(Side side, const JqDomain::TextRows& rows, int firstColumn);

    /// What points of the source's kind tell of their job. Without a file they were typed.
    JobData dataOf(const QString& file,
                   const std::vector<JqDomain::UCoordinatePoint>& points) const;
    /// The same for a table's rows, as far as they read.
    JobData dataOf(const QString& file, const JqDomain::TextRows& rows, int firstColumn) const;
    enum Purpose { Fit, Deformation, Conversion };
    /// These came, and wait for it.
    void showData(const JobData& present, Purpose purpose);
    /// Says for the log what is taken over for the deformation of lengths, which follows every
    /// change.
    void nameTakenOver();
    /// They got it, with what the panel shows.
    void noteResult(const JobData& present, Purpose purpose);
    /// "（中央子午线 117:00:00.00000E，投影面高 0 m）" when the last result took them from the
    /// fields.
    QString planeNote() const;
    /// The data say themselves that the meridian and the height are theirs.
    void confirmPlane(const JobData& present);
    /// Whose the set is.
    const JobData& jobOfSet() const;

signals:
    /// What a result took over from another job, as a sentence.
    void takenOver(const QString& sentence);
    /// The set, or what came with it, served further data.
    void jobChanged();
    /// A set was calculated or loaded.
    void parametersAdopted();
    /// A set was adopted or dropped, or the meridian or height edited.
    void parametersChanged();
    /// The same points would now convert to other values, or not at all.
    void conversionChanged();
    /// Anything here changed, so captions and commands may have to follow.
    void stateChanged();

private:
    void onPlaneEdited();
    void refresh();

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace RoVuzizUi
