#pragma once

#include "forms/JobData.h"

#include <QLabel>

#include <functional>

namespace RoVuzizUi {

/// Whose the value is that a field keeps, and the mark in the field that shows when it is taken
/// over for other data. A click on the mark, or Enter in the field, makes the value theirs, too.
/// `KeptValues` makes one for each such field of a window.
class KeptValue : public QLabel {
    Q_OBJECT
public:
    using Text = std::function<QString()>;
    /// The title may hold the value, as in "投影面高 %1 m". What `text` gives now is the default,
    /// which is nobody's.
    KeptValue(QWidget* field, const QString& title, Text text);

    /// All data that it has served; without any it's for whichever come next.
    void belongTo(const JobData& job);
    /// Also to these.
    void serve(const JobData& present);
    /// Whether the value is another than at the last call.
    bool takeChange();
    bool isTakenOver(const JobData& present) const;
    const JobData& job() const { return m_job; }
    /// "投影面高 1900 m"; of a path the file with its folder, which often says more.
    QString description() const;

    void showFor(const JobData& present);

signals:
    /// By the user, for the data that the mark was shown for.
    void accepted();

protected:
    bool eventFilter(QObject* field, QEvent* event) override;
    void mousePressEvent(QMouseEvent*) override { accept(); }

private:
    QString text() const;
    void accept();
    void place();

    QString m_title;
    Text m_text;
    QString m_default;
    QString m_known; ///< at the last call of `takeChange`
    JobData m_job;
    JobData m_shown;
};

} // namespace RoVuzizUi
