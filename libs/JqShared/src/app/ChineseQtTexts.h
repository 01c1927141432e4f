#pragma once

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QTranslator>

namespace JqShared {

/// Qt's own texts, such as standard buttons and network errors, become Chinese where its
/// translations are installed. Call it once, when the application object exists.
inline void UseChineseQtTexts()
{
    auto* translator = new QTranslator(QCoreApplication::instance());
    if (translator->load("qtbase_zh_CN", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(translator);
}

} // namespace JqShared
