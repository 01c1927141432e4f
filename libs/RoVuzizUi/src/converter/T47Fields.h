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
///
/// The meridian is the T47 file's own until the user types one, which serves that job: once other
/// data are listed than those converted with it, another T47 file brings its own again. A file that
/// comes earlier may be the one for which he typed: the meridian stays, and a red line names it.
/// The plane is asked anew for every file.
class T47Fields : public QObject {
    Q_OBJECT
public:
    /// `inputs` tells which data the window lists.
    T47Fields(const Chooser& chooser, std::function<QStringList()> inputs, QObject* parent);

    /// The window's form then owns the widgets.
    void addRowsTo(QFormLayout* form);

    /// Fills in the last job; what it doesn't know stays open. From then on, changes are kept for
    /// the next time. Call it once, when the window has its layout.
    void restoreJob();

    /// Reads the file, which may have changed since it was chosen. Throws the sentence for the user
    /// when it is no usable set, when a detail of the source is missing, and once when the file's
    /// meridian has changed.
    const JqDomain::T47ParameterSet& readParameters();
    JqDomain::SourceCoordinates source() const;
    /// A usable file has been read, and nothing is missing.
    bool isComplete() const;

    /// The listed data, or some of them, were converted with what the fields say.
    void noteConverted();

    void setEnabled(bool enabled);

signals:
    void changed();
    /// After the user picked a file or typed its path, with a line for the log.
    void fileRead(const QString& report);
    void fileRefused(const QString& reason);

private:
    void readFile();
    void onFileEntered();
    QString fileMeridian() const;
    void followFile();
    bool keepsTypedMeridian();
    void updateRows();
    void keepJob() const;
    std::string missingDetail() const;
    bool isMeridianDoubtful() const;
    QString settingsKey(const char* name) const;

    QString m_key;
    std::function<QStringList()> m_inputs;
    PathField* m_file;
    QLineEdit* m_t47Meridian;
    QLineEdit* m_sourceMeridian;
    QComboBox* m_plane;
    ErrorLabel* m_missing;
    QFormLayout* m_form = nullptr;
    JqDomain::T47ParameterSet m_parameters;
    QString m_readFile; // the last that was usable
    bool m_keepsJob = false;

    /// The T47 file beside which the user typed the source meridian; null while it's the file's.
    std::optional<QString> m_typedBeside;
    QStringList m_convertedInputs; ///< with the typed meridian
};

} // namespace RoVuzizUi
