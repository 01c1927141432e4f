#include "SuiteFont.h"

#include <QApplication>
#include <QFontDatabase>

namespace SuiteLook {

void UseChineseFont()
{
    for (const char* family : {"Noto Sans CJK SC", "Source Han Sans SC", "WenQuanYi Micro Hei"}) {
        if (QFontDatabase::hasFamily(family)) {
            QFont font = QApplication::font();
            font.setFamilies({family});
            QApplication::setFont(font);
            return;
        }
    }
}

} // namespace SuiteLook
