#pragma once

#include <QStringList>

#include <functional>

class QWidget;

namespace RoVuzizUi {

/// Has a field or list take the files and folders that the user drops on it, or that he copies in a
/// file manager and pastes there. They come as from a chooser: absolute, with forward slashes. None
/// come while the widget is disabled or accepts no drops, or while a modal window is before it.
void TakePaths(QWidget* widget, std::function<void(const QStringList& paths)> take);

} // namespace RoVuzizUi
