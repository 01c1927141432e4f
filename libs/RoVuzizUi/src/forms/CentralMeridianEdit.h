#pragma once

#include <QLineEdit>

namespace RoVuzizUi {

/// A field for a meridian under an input mask of digits and their separators. The first click, a
/// double-click and the tabulator select all of it, and a digit typed over a selection or at the
/// start begins a new meridian at its degrees. A further click places the cursor, for the minutes
/// and seconds.
class CentralMeridianEdit : public QLineEdit {
public:
    explicit CentralMeridianEdit(const QString& mask) { setInputMask(mask); }

protected:
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void startMeridian(QChar firstDigit);

    bool m_entered = false; ///< the user has clicked or typed since the field got the focus
};

/// Takes an eastern meridian as "117:00:00.00000E" and starts at zero, which stands for "not set".
CentralMeridianEdit* MakeCentralMeridianEdit();

} // namespace RoVuzizUi
