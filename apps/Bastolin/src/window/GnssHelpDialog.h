#pragma once

class QWidget;

namespace DuVazuVa {

/// Shows resources/help.html; returns when it is closed.
void ShowHelpDialog(QWidget* owner);

} // namespace DuVazuVa
