#pragma once

#include <QGroupBox>

class QComboBox;
class QLineEdit;

namespace Pelorin {

/// Rewrites a longitude and a latitude from one angle format to another.
class AngleConverterGroup : public QGroupBox {
public:
    explicit AngleConverterGroup(QWidget* parent = nullptr);

private:
    void ConvertDmsRow(const QLineEdit& typed, QLineEdit& result, char hemisphere) const;

    QComboBox* m_typedFormat;
    QComboBox* m_resultFormat;
};

} // namespace Pelorin
