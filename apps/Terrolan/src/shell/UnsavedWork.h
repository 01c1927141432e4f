#pragma once

#include <QStringList>

#include <functional>

class QWidget;

namespace Terrolan {

/// Asks whether these may be lost; true at once when there are none. Empty texts don't count.
bool MayDiscard(QWidget* owner, const QString& title, QStringList works);

/// What would be lost with the window. Whoever holds such work adds a function that names it, as
/// in "3 条绘制的线", and gives nothing while all is safe.
class UnsavedWork {
public:
    void add(std::function<QString()> describe) { m_holders.push_back(std::move(describe)); }
    QStringList list() const;

private:
    std::vector<std::function<QString()>> m_holders;
};

} // namespace Terrolan
