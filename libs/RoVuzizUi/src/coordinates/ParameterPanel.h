#pragma once

#include "coordinates/PointTableRecords.h"

#include <QWidget>

#include <memory>

class QLineEdit;

namespace RoVuzizUi {

/// A field for a projection height in metres, starting at 0.
QLineEdit* MakeProjectionHeightEdit();

/// The captions of a kind's three values.
QStringList CoordinateCaptions(JqDomain::CoordinateKind kind);

/// The left side of a coordinate window: the current T47 set with its file, model, plane and
/// summary, and the kinds of source and target coordinates. What the user types into the meridian
/// and height fields goes straight into the set.
class ParameterPanel : public QWidget {
    Q_OBJECT
public:
    enum Side { Source, Target };

    explicit ParameterPanel(QWidget* parent = nullptr);
    ~ParameterPanel() override;

    const JqDomain::T47ParameterSet& currentParameters() const;
    /// The set is usable and fits the chosen model and the meridian shown.
    bool parametersReady() const;
    /// There is something that "应用于本项目" has not written yet.
    bool parametersPending() const;
    void setPending(bool pending);

    /// Makes a set the current one and shows it, with its meridian unless that is empty.
    void adoptParameters(const JqDomain::T47ParameterSet& set, bool pending);
    /// Back to having no set; the fields stay.
    void resetParameters();
    /// Shows another text in place of the summary.
    void showResultText(const QString& text);

    QString parameterFile() const;
    void setParameterFile(const QString& path);

    JqDomain::T47CalculationMethod method() const;
    void setMethod(JqDomain::T47CalculationMethod method);
    int heightFittingType() const;

    std::string centralMeridianText() const;
    /// As if the user had typed it.
    void setCentralMeridianText(const std::string& text);
    /// For the next calculation only: a set with another meridian keeps it and is no longer ready.
    void proposeCentralMeridian(const std::string& text);
    /// True also where model and kinds need no meridian.
    bool hasValidCentralMeridian() const;
    /// 0 when the field holds no number.
    double projectionHeight() const;
    void setProjectionHeight(double height);

    JqDomain::CoordinateKind kind(Side side) const;
    void setKind(Side side, JqDomain::CoordinateKind kind);
    /// How that side's cells are read: with seven parameters angles are read strictly.
    JqDomain::PointNotation notation(Side side) const;
    /// Chooses the kind that three columns of a file show; gives the sentence for the log.
    QString detectKind(Side side, const JqDomain::TextRows& rows, int firstColumn);

signals:
    /// The set was replaced or edited.
    void parametersChanged();
    /// Anything here changed, so captions and commands may have to follow.
    void stateChanged();

private:
    void onModelChanged();
    void onMeridianEdited();
    void onHeightEdited();

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace RoVuzizUi
