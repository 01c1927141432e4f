#pragma once

#include "forms/KeptValue.h"

class QComboBox;
class QLineEdit;

namespace RoVuzizUi {

class PathField;

/// For the log, about "中央子午线 117:00:00.00000E（控制点.csv）".
QString TakenOverSentence(const QString& values);

/// The values that a window keeps from one job for the next, see docs/kept-values.md. The window
/// says which data came and for which it made a result; the fields do the rest.
class KeptValues : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    /// A change of the field, by whomever, describes the data that wait for their result, or else
    /// the next.
    KeptValue* add(QLineEdit* field, const QString& title);
    KeptValue* add(QComboBox* field, const QString& title);
    /// Another file is for whatever comes next.
    KeptValue* add(PathField* field, const QString& title);
    /// For any other field; the window calls `renew`.
    KeptValue* add(QWidget* field, const QString& title, KeptValue::Text text);

    /// The value is new even if the field shows the same, and for whatever comes next.
    void renew(KeptValue* value) { value->belongTo({}); }

    /// Which of them the next result is made with; before the first call, all.
    void setUsed(const QList<KeptValue*>& values);

    /// These data came and wait for their result, unless they are the last session's.
    void showData(const JobData& data, bool isWaiting = true);
    /// The same data, of which the window now knows better where they lie.
    void correctData(const JobData& data);
    const JobData& data() const { return m_data; }
    /// "（投影面高 1900 m，…）": what the next result is made with, for its line in the log.
    QString madeWith() const;

    /// A result is made for the shown data.
    void noteResult();
    /// Its parts, for one that follows every change of the fields: what it takes over, and when the
    /// next data come, that these had theirs.
    void nameTakenOver();
    void serveData();

signals:
    /// What the result takes over, as a sentence for the log.
    void takenOver(const QString& sentence);
    /// Values are now also those of further data.
    void served();

private:
    void onFieldChanged(KeptValue* value);
    void describeData(KeptValue* value) { value->belongTo(m_isWaiting ? m_data : JobData()); }
    void refresh();

    QList<KeptValue*> m_used;
    JobData m_data;
    bool m_isWaiting = false; ///< the data are, for their result
};

} // namespace RoVuzizUi
