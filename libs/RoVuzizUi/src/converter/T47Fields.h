#pragma once

#include "coordinates/T47Records.h"
#include "forms/PathField.h"

#include <optional>

namespace RoVuzizUi {

/// The three fields that every converter has, and the parameter set behind them. The window
/// places the widgets, which makes them its own, and reads the file:
///
///     if (!t47->takeParameters(T47ParameterWorkflow::LoadParameterFile(path)))
///         log->appendLog(t47->error());
class T47Fields : public QObject {
    Q_OBJECT
public:
    struct Meridians {
        double source = 0;
        double t47 = 0;
    };

    T47Fields(const Chooser& chooser, QObject* parent);

    PathField* file() const { return m_file; }
    /// Read-only: the meridian of the loaded set.
    QLineEdit* t47Meridian() const { return m_t47Meridian; }
    QLineEdit* sourceMeridian() const { return m_sourceMeridian; }

    /// Keeps a usable set and shows its meridian, also as the source's while that is not set.
    /// Anything else leaves the default set, an empty T47 meridian and an error.
    bool takeParameters(const JqDomain::T47ParameterFileResult& loaded);
    const JqDomain::T47ParameterSet& parameters() const { return m_parameters; }
    /// Why the last takeParameters failed.
    QString error() const { return m_error; }

    /// Nothing while a meridian is missing, or the two differ and one is incomplete.
    std::optional<Meridians> meridians() const;
    /// A file is named and the meridians can be used.
    bool isComplete() const;

    void setEnabled(bool enabled);

signals:
    /// The text of any of the three.
    void changed();
    /// A file was picked, or its path typed: time to read it.
    void fileEntered();

private:
    PathField* m_file;
    QLineEdit* m_t47Meridian;
    QLineEdit* m_sourceMeridian;
    JqDomain::T47ParameterSet m_parameters;
    QString m_error;
};

} // namespace RoVuzizUi
