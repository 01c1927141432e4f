#pragma once

#include <QLabel>

namespace RoVuzizUi {

/// Says inside a dialog why its button did nothing. Takes no room while there is no error.
class ErrorLabel : public QLabel {
    Q_OBJECT
public:
    explicit ErrorLabel(QWidget* parent = nullptr);

    /// Never taken as markup. `hide` removes it again.
    void showError(const QString& message);
};

} // namespace RoVuzizUi
