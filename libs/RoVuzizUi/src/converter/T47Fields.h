#pragma once

#include "coordinates/SourceCoordinates.h"
#include "coordinates/T47Records.h"
#include "forms/KeptValues.h"
#include "forms/PathField.h"

#include <QDateTime>

class QComboBox;
class QFormLayout;

namespace RoVuzizUi {

class ErrorLabel;

/// The rows that every converter has for its T47 file and for what the user must say of the data:
/// their meridian, and their plane where the meridians leave it open.
///
/// The meridian is that of the system which the data declare, else the T47 file's own, until the
/// user types one, which then stays. The plane is asked anew for every file.
class T47Fields : public QObject {
    Q_OBJECT
public:
    /// `inputs` tells which data the window lists.
    T47Fields(const Chooser& chooser, std::function<QStringList()> inputs, QObject* parent);

    /// Gives the extent of an input on its plane; throws when it has none.
    using ExtentReader = std::function<JqDomain::MapExtent(const QString& input)>;
    void setExtentReader(ExtentReader reader) { m_readExtent = std::move(reader); }

    /// Gives the meridian of the plane that an input declares, or 0.
    using MeridianReader = std::function<double(const QString& input)>;
    void setMeridianReader(MeridianReader reader) { m_readMeridian = std::move(reader); }

    /// The window's form then owns the widgets.
    void addRowsTo(QFormLayout* form);

    /// Fills in the last job; what it doesn't know stays open. From then on, changes are kept for
    /// the next time. Call it once, when the window has its layout.
    void restoreJob();

    /// For a conversion that begins. Reads the file, which may have changed since it was chosen.
    /// Throws the sentence for the user when it is no usable set, when a detail of the source is
    /// missing, and once when the file's meridian has changed.
    const JqDomain::T47ParameterSet& readParameters();
    JqDomain::SourceCoordinates source() const;
    /// A usable file has been read, and nothing is missing.
    bool isComplete() const;

    /// The window lists other data.
    void showData();
    /// "（T47参数文件 甲/site.t47，原始坐标中央子午线 117:00:00.00000E）", with what else made the
    /// result, for its line in the log.
    QString madeWith() const;
    /// Once more below a long log, when the conversion is done.
    void nameTakenOver() { m_kept.nameTakenOver(); }

    void setEnabled(bool enabled);

signals:
    void changed();
    /// A conversion is made with what belongs to another job; a sentence for the log.
    void takenOver(const QString& sentence);
    /// After the user picked a file or typed its path, with a line for the log.
    void fileRead(const QString& report);
    void fileRefused(const QString& reason);

private:
    void readFile();
    void onFileEntered();
    QString fileMeridian() const;
    QString ownMeridian() const;
    bool hasOwnMeridian() const;
    void showOwnMeridian();
    void readInputs();
    JobData jobData() const;
    QList<std::pair<KeptValue*, const char*>> jobKeys() const;
    void updateRows();
    void keepJob() const;
    std::string missingDetail() const;
    QString settingsKey(const char* name) const;

    QString m_key;
    std::function<QStringList()> m_inputs;
    ExtentReader m_readExtent;
    MeridianReader m_readMeridian;
    struct Input {
        QString path;
        QDateTime modified;
        std::optional<JqDomain::MapExtent> extent; ///< unless it has none
        std::optional<double> meridian;            ///< read up to the first that declares one
    };
    QList<Input> m_listed;
    double m_declaredMeridian = 0; ///< that of the first that declares one
    PathField* m_file;
    QLineEdit* m_t47Meridian;
    QLineEdit* m_sourceMeridian;
    QComboBox* m_plane;
    ErrorLabel* m_missing;
    QFormLayout* m_form = nullptr;
    JqDomain::T47ParameterSet m_parameters;
    QString m_readFile; // the last that was usable
    bool m_keepsJob = false;
    KeptValues m_kept;
    KeptValue *m_keptFile, *m_keptMeridian, *m_keptPlane;
    bool m_isOwnMeridian = true; ///< nobody typed another
};

} // namespace RoVuzizUi
