#include "window/GnssIcons.h"

#include "ribbon/RibbonBuilder.h"

#include <QApplication>
#include <QFile>
#include <QMenu>
#include <QRegularExpression>

namespace DuVazuVa {
namespace {

constexpr char UnicodeMenuProperty[] = "gnssUnicodeMenu";

QString StandardIconName(const QString& entryText)
{
    static const std::pair<const char*, QStringList> icons[] = {
        {"undo", {"undo", "撤销", "撤消"}},
        {"menu-redo", {"redo", "重做", "恢复"}},
        {"menu-cut", {"cut", "剪切"}},
        {"menu-copy", {"copy", "复制", "copy link location", "复制链接地址"}},
        {"menu-paste", {"paste", "粘贴"}},
        {"menu-delete", {"delete", "删除", "clear", "清除"}},
        {"menu-select-all", {"select all", "全选", "选择全部"}},
        {"menu-symbol", {"insert unicode control character", "插入unicode控制字符"}},
    };
    static const QRegularExpression accelerator("[（(]&?[A-Za-z][）)]");
    const QString key =
        entryText.section('\t', 0, 0).remove(accelerator).remove('&').trimmed().toLower();
    for (const auto& [name, texts] : icons)
        if (texts.contains(key))
            return name;
    return {};
}

} // namespace

QIcon GnssIcon(const QString& name)
{
    static QHash<QString, QIcon> loaded;
    if (loaded.isEmpty())
        qAddPostRoutine([] { loaded.clear(); }); // pixmaps mustn't outlive the application
    if (!loaded.contains(name)) {
        const QString path = ":/Bastolin/Resources/resources/icons/" + name + ".svg";
        loaded[name] = QFile::exists(path) ? QIcon(path) : RoVuzizUi::SharedRibbonIcon(name);
    }
    return loaded[name];
}

void ApplyMenuIcons(QMenu* menu)
{
    for (QAction* action : menu->actions()) {
        if (action->isSeparator())
            continue;
        QMenu* submenu = action->menu();
        if (action->icon().isNull()) {
            QString name = StandardIconName(action->text());
            if (name.isEmpty() && menu->property(UnicodeMenuProperty).toBool())
                name = "menu-symbol";
            if (!name.isEmpty())
                action->setIcon(GnssIcon(name));
            if (name == "menu-symbol" && submenu)
                submenu->setProperty(UnicodeMenuProperty, true);
        }
        if (!action->icon().isNull())
            action->setIconVisibleInMenu(true);
        if (submenu)
            ApplyMenuIcons(submenu);
    }
}

} // namespace DuVazuVa
