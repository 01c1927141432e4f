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

    /// A change of the field, by whomever, is a value for the data that wait, or else for the next.
    KeptValue* add(QLineEdit* field, const QString& title);
    KeptValue* add(PathField* field, const QString& title);
    KeptValue* add(QComboBox* field, const QString& title);
    /// For any other field; the window calls `renew`.
    KeptValue* add(QWidget* field, const QString& title, KeptValue::Text text);

    /// The value is new even if the field shows the same.
    void renew(KeptValue* value);

    /// Which of them the next result is made with; before the first call, all.
    void setUsed(const QList<KeptValue*>& values);

    /// These data came and wait for their result, unless they are the last session's.
    void showData(const JobData& data, bool isWaiting = true);
    /// The same data, of which the window now knows better where they lie.
    void correctData(const JobData& data);
    const JobData& data() const { return m_data; }

    /// A result is made for the shown data.
    void noteResult();
    /// For one that follows every change, while the data go on waiting.
    void nameTakenOver();

signals:
    /// What the result takes over, as a sentence for the log.
    void takenOver(const QString& sentence);
    /// Values are now also those of further data.
    void served();

private:
    void onFieldChanged(KeptValue* value);
    void refresh();

    QList<KeptValue*> m_all;
    QList<KeptValue*> m_used;
    JobData m_data;
    bool m_isWaiting = false; ///< the data are, for their result
};

} // namespace RoVuzizUi
