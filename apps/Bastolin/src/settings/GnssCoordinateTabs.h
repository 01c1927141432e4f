#pragma once

#include "gnss/Project.h"

#include <QWidget>

#include <array>

class QCheckBox;
class QComboBox;
class QFormLayout;
class QLabel;
class QLineEdit;

// The five tabs of the coordinate dialog that hold settings.
namespace DuVazuVa {

/// Shows one group of a project's coordinate settings. Fields show rounded values, and one whose
/// text is as it was filled gives the exact value back.
class GnssCoordinateTab : public QWidget {
    Q_OBJECT
public:
    using Project = JqDomain::Gnss::Project;

    void fill(const Project& project);
    /// Writes the fields into a copy of the record that was filled in. Throws the user's message.
    virtual void read(Project& project) const = 0;
    /// Whether a field has changed since `fill`.
    bool isEdited() const { return m_edited; }

signals:
    void changed();

protected:
    virtual void fillFields(const Project& project) = 0;
    /// Sets the layout, and watches all fields in it.
    void setContent(QLayout* layout);

private:
    bool m_edited = false;
};

class GnssEllipsoidTab : public GnssCoordinateTab {
public:
    GnssEllipsoidTab();
    void read(Project& project) const override;
    /// Takes what is valid, and passes over the rest.
    void readValid(Project& project) const;

private:
    class Group;
    void fillFields(const Project& project) override;

    Group* m_source;
    Group* m_target;
};

class GnssProjectionTab : public GnssCoordinateTab {
    Q_OBJECT
public:
    /// The central meridian's field, finished or not.
    struct Meridian {
        QString shown;
        QString filled; // the text that stands for `exact`
        double exact = 0;
    };

    GnssProjectionTab();
    void read(Project& project) const override;
    /// Of what an older T47 file doesn't hold, takes what is valid.
    void readValid(Project& project) const;
    Meridian meridian() const;
    void setMeridian(const Meridian& meridian);

signals:
    void anomalyToggled(bool used);

private:
    void fillFields(const Project& project) override;
    double readMeridian() const;
    /// Leaves `degrees` alone while the text is as filled.
    bool readLatitude(double& degrees) const;

    QLineEdit* m_meridian;
    QLineEdit* m_falseNorthing;
    QLineEdit* m_falseEasting;
    QLineEdit* m_height;
    QLineEdit* m_latitude;
    QLineEdit* m_scale;
    QCheckBox* m_includeZone;
    QCheckBox* m_northPositive;
    QCheckBox* m_eastPositive;
    QCheckBox* m_useAnomaly;
    QLineEdit* m_anomaly;
    Meridian m_filledMeridian;
    QString m_filledLatitude;
};

class GnssFourParameterTab : public GnssCoordinateTab {
public:
    GnssFourParameterTab();
    void read(Project& project) const override;

private:
    void fillFields(const Project& project) override;

    QLineEdit* m_northShift;
    QLineEdit* m_eastShift;
    QLineEdit* m_rotation;
    QLineEdit* m_scale;
    QString m_filledRotation;
};

class GnssHeightFitTab : public GnssCoordinateTab {
public:
    GnssHeightFitTab();
    void read(Project& project) const override;
    /// A constant height anomaly takes the fit's place; the values stay.
    void setReplacedByAnomaly(bool replaced);

private:
    void fillFields(const Project& project) override;
    void onModelChanged();
    void showCoefficients();

    QComboBox* m_model;
    int m_shownModel = 0;
    std::array<JqDomain::PlaneFitParameters, 4> m_fits; // by model: coefficients fit no other one
    std::array<QLineEdit*, 6> m_coefficients{};
    QLabel* m_formula;
    QFormLayout* m_form;
    QWidget* m_group;
};

class GnssSevenParameterTab : public GnssCoordinateTab {
public:
    GnssSevenParameterTab();
    void read(Project& project) const override;

private:
    void fillFields(const Project& project) override;

    std::array<QLineEdit*, 7> m_fields{};
};

} // namespace DuVazuVa
