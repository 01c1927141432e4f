#pragma once

#include <QDialog>

class QComboBox;
class QLineEdit;

namespace Jq {

/// One longitude and one latitude from one notation into another, either way.
class DmsConverterDialog : public QDialog {
    Q_OBJECT
public:
    explicit DmsConverterDialog(QWidget* parent = nullptr);

private:
    struct Side {
        Side(int format, bool readOnly);

        QComboBox* notation;
        QLineEdit* longitude;
        QLineEdit* latitude;
    };

    static void convert(const Side& from, const Side& to);
    void onConvertLeftToRight() { convert(m_left, m_right); }
    void onConvertRightToLeft() { convert(m_right, m_left); }

    Side m_left;
    Side m_right;
};

} // namespace Jq
