#pragma once

#include "coordinates/CoordinateContext.h"

#include <array>

class QLabel;
class QVBoxLayout;

namespace RoVuzizUi {

/// Converts one typed point.
class SinglePointPage : public QWidget {
    Q_OBJECT
public:
    explicit SinglePointPage(const CoordinateContext& context, QWidget* parent = nullptr);

    /// Puts another tool below the point's group.
    void addGroup(QWidget* widget);
    void refreshHeaders();
    void convertSinglePoint(bool inverse, JqDomain::AngleStyle style);

signals:
    /// One of the page's two buttons was pressed.
    void conversionRequested(bool inverse);

private:
    void clearResult();

    struct Field {
        QLabel* label = nullptr;
        QLineEdit* edit = nullptr;
    };

    CoordinateContext m_context;
    std::array<Field, 3> m_inputs;
    std::array<Field, 3> m_outputs;
    QVBoxLayout* m_groups;
    bool m_showsInverse = false;
};

} // namespace RoVuzizUi
