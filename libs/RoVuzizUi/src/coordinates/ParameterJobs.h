#pragma once

#include "coordinates/ParameterPanel.h"
#include "coordinates/PointTableRecords.h"
#include "forms/KeptValues.h"

namespace RoVuzizUi {

/// Whose the panel's set, plane and model are, see docs/kept-values.md. The window's pages report
/// here which points came, and for which they made a result.
class ParameterJobs : public QObject {
    Q_OBJECT
public:
    struct Fields {
        QLineEdit* file;
        QLineEdit* meridian;
        QLineEdit* height;
        QComboBox* model;
    };
    ParameterJobs(const ParameterPanel& panel, const Fields& fields);

    /// What a table's rows of coordinates, as far as they read, tell of their job.
    JobData dataOf(const QString& file, const JqDomain::TextRows& rows, int firstColumn,
                   ParameterPanel::Side side = ParameterPanel::Source) const;

    enum Purpose { Fit, Deformation, Conversion };
    /// These came, and wait for it.
    void showData(const JobData& present, Purpose purpose);
    /// They got it, with what the panel shows. The set is then also that of the results, which may
    /// come back for the way round.
    void noteResult(const JobData& present, Purpose purpose, const JobData& results = {});
    /// For the deformation of lengths, which follows every change.
    void nameTakenOver() { m_kept.nameTakenOver(); }
    /// "（中央子午线 117:00:00.00000E，投影面高 0 m）" when the last result took them from the
    /// fields.
    QString planeNote() const;

    /// The shown data say themselves that this is theirs.
    void confirmMeridian() { m_meridian->serve(m_kept.data()); }
    void confirmHeight() { m_height->serve(m_kept.data()); }

    // For the panel itself

    /// It shows another conversion.
    void refresh();
    /// The set is new: calculated from these data, which lie here on one side and there on the
    /// other, or read from a file.
    void adoptFit(const JobData& source, const JobData& target);
    void adoptFile(const QString& path);
    /// The same for one that served before, as `stored` told then.
    void adoptFile(const QString& path, const QVariantList& jobs);
    QVariantList stored() const;

signals:
    /// What a result takes over from another job, as a sentence for the log.
    void takenOver(const QString& sentence);
    /// Some of it is now also that of further data.
    void served();

private:
    bool takesShownPlane() const;
    QList<KeptValue*> usedValues() const;

    const ParameterPanel& m_panel;
    KeptValues m_kept;
    KeptValue *m_set, *m_meridian, *m_height, *m_model;
    Purpose m_purpose = Conversion; ///< of the shown data
};

} // namespace RoVuzizUi
