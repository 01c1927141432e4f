#pragma once

#include <QDialog>

class QDialogButtonBox;
class QProgressBar;
class QPushButton;

namespace DuVazuVa {

/// A progress bar paints itself at once for each new value. Reports come by the thousand, so it has
/// to wait for its turn. A maximum of 0 shows that the end isn't known.
void SetProgressLazily(QProgressBar& bar, int value, int maximum = 100);

/// The base of a job's own progress dialog. The user can't close it: Escape and the window
/// manager do what the cancel button does, and nothing while that is disabled. The job's completion
/// deletes it.
class GnssJobDialog : public QDialog {
    Q_OBJECT
public:
    void reject() override;

signals:
    /// Once; the button is disabled by then.
    void cancelClicked();

protected:
    GnssJobDialog(QWidget* parent, const QString& title, const QString& cancelText);

    /// For the layout of the derived dialog.
    QWidget* buttonBox() const;
    QPushButton* cancelButton() const { return m_cancel; }
    /// After the layout is set, and whenever a row appears.
    void fitHeight();

private:
    QDialogButtonBox* m_buttons;
    QPushButton* m_cancel;
};

} // namespace DuVazuVa
