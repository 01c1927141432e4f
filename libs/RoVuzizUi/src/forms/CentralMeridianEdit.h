#pragma once

#include <QLineEdit>

namespace RoVuzizUi {

/// A field for a meridian under an input mask of digits and their separators. The first click, a
/// double-click and the tabulator select all of it, and typing over a selection or at the start
/// begins a new meridian. Its text may be in any usual notation: 87, 117.5, 117:30 and 1173000 show
/// at once what they say, and so does a pasted text. What is no meridian is refused. A further
/// click places the cursor, for the minutes and seconds.
class CentralMeridianEdit : public QLineEdit {
public:
    explicit CentralMeridianEdit(const QString& mask) { setInputMask(mask); }

protected:
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    /// False, and nothing changes, when the text is no meridian for this field.
    bool enter(const QString& text);
    void pasteMeridian();
    void type(QChar character);
    void typeInPlace(QKeyEvent* event);
    void takeBackCharacter();
    bool isTyping() const;

    /// What has been typed of a meridian, and the field as that left it.
    struct Typed {
        QString text;
        QString shown;
        int cursor = 0;
    };
    Typed m_typed;
    bool m_entered = false; ///< the user has clicked or typed since the field got the focus
};

/// Takes an eastern meridian as "117:00:00.00000E" and starts at zero, which stands for "not set".
CentralMeridianEdit* MakeCentralMeridianEdit();

} // namespace RoVuzizUi
