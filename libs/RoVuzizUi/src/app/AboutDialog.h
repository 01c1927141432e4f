#pragma once

class QWidget;

namespace RoVuzizUi {

/// The box "关于 Jq" with the suite's version; returns when it is closed.
void ShowAboutDialog(QWidget* owner);

} // namespace RoVuzizUi
