#include "app/AboutDialog.h"

#include "SuiteLogo.h"
#include "forms/Layouts.h"
#include "theme/SuiteTheme.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QPushButton>

namespace RoVuzizUi {
namespace {

QFrame* MakeLogoFrame()
{
    auto* emblem = new QLabel;
    emblem->setPixmap(SuiteLook::SuiteLogo().pixmap(56, 56));
    auto* name = new QLabel("Jq 测绘");
    name->setStyleSheet("color: #163a63; font-size: 18pt; font-weight: bold;");

    auto* frame = new QFrame;
    frame->setObjectName("aboutLogoFrame");
    frame->setFixedSize(206, 78);
    frame->setLayout(Padded(Row({Stretch(), emblem, name, Stretch()}), 4, 10));
    return frame;
}

} // namespace

void ShowAboutDialog(QWidget* owner)
{
    QDialog dialog(owner);
    dialog.setWindowTitle("关于 Jq");
    dialog.setFixedSize(460, 170);
    const QString colors = IsDarkTheme(owner) ? "QLabel { font-size: 10pt; }"
                                              : "QDialog { background: #f0f0f0; }"
                                                "QLabel { color: #111111; font-size: 10pt; }";
    dialog.setStyleSheet(colors + "QFrame#aboutLogoFrame { background: #ffffff; border: none; }");

    auto* ok = new QPushButton("确定");
    ok->setFixedSize(80, 30);
    ok->setDefault(true);
    QObject::connect(ok, &QPushButton::clicked, &dialog, &QDialog::accept);

    auto* details = Column({
        "RoVuziz 测绘软件套件",
        "外业数据、坐标转换与成果处理",
        QString("版本：%1").arg(QApplication::applicationVersion()),
    });
    auto* content = Row({MakeLogoFrame(), Spacing{10}, Grow(details)});
    dialog.setLayout(Padded(Column({content, Stretch(), Row({Stretch(), ok})}), 16));
    dialog.exec();
}

} // namespace RoVuzizUi
