#pragma once

#include "coordinates/ParameterPanel.h"
#include "coordinates/PointTableRecords.h"
#include "forms/KeptValues.h"

namespace RoVuzizUi {

/// What the panel's set was made from, and whose it and the fields are, see docs/kept-values.md.
/// The window's pages report here which points came, and for which they made a result.
class ParameterJobs : public QObject {
    Q_OBJECT
public:
    struct Fields {
        QLineEdit* file;
        QLineEdit* meridian;
        QLineEdit* height;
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
    /// "（转换参数 甲/控制点.csv）" or "（标准2000，中央子午线 117:00:00.00000E，投影面高 0 m）":
    /// what made the last result.
    QString madeWith() const;

    bool isSetTakenOver() const { return m_set->isTakenOver(m_kept.data()); }
    bool isHeightTakenOver() const { return m_height->isTakenOver(m_kept.data()); }
    /// The shown data say themselves that this is theirs.
    void confirmMeridian() { m_meridian->serve(m_kept.data()); }
    void confirmHeight() { m_height->serve(m_kept.data()); }

    // For the panel itself

    /// It shows another conversion.
    void refresh();
    /// The set is new: calculated from a file's points, which lie here on one side and there on the
    /// other, or read from a file.
    void adoptFit(const QString& file, const JobData& source, const JobData& target);
    /// `jobs` as `stored` told them when it served before.
    void adoptFile(const QString& file, const QVariantList& jobs = {});
    /// There is none any more.
    void dropSet() { nameSet({}); }
    /// Its file's or its control points' name, with the folder.
    const QString& setName() const { return m_setName; }
    void nameSet(const QString& file);
    QVariantList stored() const;

signals:
    /// What a result takes over from another job, as a sentence for the log.
    void takenOver(const QString& sentence);
    /// Some of it is now also that of further data.
    void served();

private:
    /// 0 when there is none.
    double shownMeridian() const;
    bool haveOrdinaryMeridian(const JobData& present) const;
    /// Only a projection, whatever set there is.
    bool isPlain() const;
    bool takesShownPlane() const;
    QList<KeptValue*> usedValues() const;
    /// All that a set brings along, itself first.
    QList<KeptValue*> valuesOfSet() const { return {m_set, m_meridian, m_height}; }

    const ParameterPanel& m_panel;
    QString m_setName;
    KeptValues m_kept;
    KeptValue *m_set, *m_meridian, *m_height;
    Purpose m_purpose = Conversion; ///< of the shown data
};

} // namespace RoVuzizUi
