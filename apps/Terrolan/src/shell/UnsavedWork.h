#pragma once

#include <QStringList>

#include <functional>

namespace Terrolan {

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
