#pragma once

#include "coordinates/SourceCoordinates.h"
#include "coordinates/T47Records.h"
#include "forms/PathField.h"

class QComboBox;
class QFormLayout;

namespace RoVuzizUi {

class ErrorLabel;

/// The rows that every converter has for its T47 file and for what the user must say of the data:
/// their meridian, and their plane where the meridians leave it open.
class T47Fields : public QObject {
    Q_OBJECT
public:
    T47Fields(const Chooser& chooser, QObject* parent);

    /// The window's form then owns the widgets.
    void addRowsTo(QFormLayout* form);

    /// Fills in the last job; what it doesn't know stays open. From then on, changes are kept for
    /// the next time. Call it once, when the window has its layout.
    void restoreJob();

    /// Reads the file, which may have changed since it was chosen. Throws the sentence for the user
    /// when it is no usable set, or when a detail of the source is missing. source() may answer
    /// otherwise afterwards: a meridian that nobody typed follows the file's.
    const JqDomain::T47ParameterSet& readParameters();
    JqDomain::SourceCoordinates source() const;
    /// A usable file has been read, and nothing is missing.
    bool isComplete() const;

    void setEnabled(bool enabled);

signals:
    void changed();
    /// After the user picked a file or typed its path. A source meridian that nobody typed has
    /// followed the file's.
    void fileRead(const QString& meridian);
    void fileRefused(const QString& reason);

private:
    void readFile();
    void onFileEntered();
    QString fileMeridian() const;
    void followFileMeridian();
    void updateRows();
    void restoreSourceMeridian(const QString& meridian, const QString& followed);
    void keepJob() const;
    std::string missingDetail() const;
    QString settingsKey(const char* name) const;

    QString m_key;
    PathField* m_file;
    QLineEdit* m_t47Meridian;
    QLineEdit* m_sourceMeridian;
    QComboBox* m_plane;
    ErrorLabel* m_missing;
    QFormLayout* m_form = nullptr;
    JqDomain::T47ParameterSet m_parameters;
    bool m_keepsJob = false;
    QString m_followed; // the source meridian that the program filled in
};

} // namespace RoVuzizUi
