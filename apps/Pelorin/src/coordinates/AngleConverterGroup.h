#pragma once

#include <QGroupBox>

class QComboBox;
class QLineEdit;
class QPushButton;

namespace Pelorin {

/// Rewrites a longitude and a latitude from one angle format to another. Each row's button converts
/// in the direction of its arrow and then turns round.
class AngleConverterGroup : public QGroupBox {
public:
    explicit AngleConverterGroup(QWidget* parent = nullptr);

private:
    void ConvertDmsRow(QLineEdit& left, QLineEdit& right, QPushButton& arrow,
                       char hemisphere) const;

    QComboBox* m_leftFormat;
    QComboBox* m_rightFormat;
};

} // namespace Pelorin
