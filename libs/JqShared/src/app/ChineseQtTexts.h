#pragma once

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QTranslator>

#include <string_view>

namespace JqShared {

/// The chooser's column of file sizes is a volume in Qt's own translation.
class BetterQtTexts : public QTranslator {
public:
    using QTranslator::QTranslator;
    bool isEmpty() const override { return false; }
    QString translate(const char* context, const char* text, const char*, int) const override
    {
        const bool isFileSize =
            context == std::string_view("QFileSystemModel") && text == std::string_view("Size");
        return isFileSize ? QString("大小") : QString();
    }
};

/// Qt's own texts, such as standard buttons and network errors, become Chinese where its
/// translations are installed. Call it once, when the application object exists.
inline void UseChineseQtTexts()
{
    auto* translator = new QTranslator(QCoreApplication::instance());
    if (!translator->load("qtbase_zh_CN", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        return;
    QCoreApplication::installTranslator(translator);
    QCoreApplication::installTranslator(new BetterQtTexts(QCoreApplication::instance()));
}

} // namespace JqShared
