#pragma once

#include "coordinates/MeridianSide.h"
#include "coordinates/ParameterChoice.h"
#include "coordinates/PointTableRecords.h"
#include "forms/JobData.h"

#include <QWidget>

#include <memory>

class QLineEdit;

namespace RoVuzizUi {

class ParameterJobs;

/// A field for a projection height in metres, starting at 0.
QLineEdit* MakeProjectionHeightEdit();

/// The captions of a kind's three values.
QStringList CoordinateCaptions(JqDomain::CoordinateKind kind);
/// Which of the three columns from `first` on hold metres.
QList<int> LengthColumns(JqDomain::CoordinateKind kind, int first);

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

    /// Whose the set and the fields are.
    ParameterJobs& jobs() const;

    /// Whether `parameters` is another set than the project's.
    bool parametersPending() const;
    /// Whether it is the project's.
    bool showsProjectSet() const;
    /// Says that the project now holds this set.
    void noteProjectParameters();

    /// Makes a set the current one and shows it, with its meridian if it has one. Whoever does it
    /// tells `jobs` whose it is.
    void adoptParameters(const JqDomain::T47ParameterSet& set);
    /// The same for one that was calculated from a file's points, which lie here on one side and
    /// there on the other.
    void adoptFit(const JqDomain::T47ParameterSet& set, const QString& file, const JobData& source,
                  const JobData& target);
    /// Back to having no set; the fields stay.
    void resetParameters();
    /// Shows another text in place of the summary.
    void showResultText(const QString& text);

    QString parameterFile() const;
    void setParameterFile(const QString& path);

    JqDomain::T47CalculationMethod method() const;
    void setMethod(JqDomain::T47CalculationMethod method);
    int heightFittingType() const;
    QString heightFitName() const;
    /// Not just shown because a set from a file has it.
    bool hasUserChosenHeightFit() const;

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
    /// The way through the set that the kinds ask for, if they do.
    std::optional<JqAlgorithm::Way> way() const;
    /// Whether a conversion leads back through the set: as the kinds say, else as its button does.
    bool leadsBack(bool isInverseButton) const;
    /// "大地坐标 → 投影坐标"
    QString kindNames() const;
    /// What the numbers of points say against the source kind, which may be the last job's; empty
    /// when nothing. Where some could be converted, one with other numbers is a slip.
    QString doubtAboutKind(const JobData& points, bool areConverted) const;
    /// How that side's cells are read: with seven parameters angles are read strictly.
    JqDomain::PointNotation notation(Side side) const;
    /// How three columns of a file are read: with seven parameters the kind is what they show.
    JqDomain::PointNotation notationOf(Side side, const JqDomain::TextRows& rows,
                                       int firstColumn) const;
    /// Chooses the kind that three columns of a file show; gives the sentence for the log.
    QString detectKind(Side side, const JqDomain::TextRows& rows, int firstColumn);

signals:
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
