#pragma once

#include <QByteArray>

namespace JqTest {

/// While it lives, this process and its new children find no programs.
class WithoutRtklib {
public:
    WithoutRtklib() { qputenv("PATH", "/nowhere"); }
    ~WithoutRtklib() { qputenv("PATH", m_path); }

private:
    QByteArray m_path = qgetenv("PATH");
};

} // namespace JqTest
