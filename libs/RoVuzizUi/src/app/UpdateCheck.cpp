#include "app/UpdateCheck.h"

#include "app/UpdaterStart.h"

#include <QMessageBox>
#include <QPushButton>

namespace RoVuzizUi {

void CheckForUpdates(QWidget* owner, const QString& warningTitle)
{
    if (!JqShared::StartUpdaterDetached(false))
        WarnOfMissingUpdater(owner, warningTitle);
}

void WarnOfMissingUpdater(QWidget* owner, const QString& title)
{
    QMessageBox::warning(owner, title, "未找到独立升级器 Vantrel.exe。");
}

QPushButton* MakeCheckUpdateButton()
{
    auto* button = new QPushButton("检查更新");
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, button, [button] {
        if (!JqShared::StartUpdaterDetached(false))
            QMessageBox::information(button->window(), "检查更新",
                                     "未找到独立升级器，请使用完整 RoVuziz 后再检查更新。");
    });
    return button;
}

} // namespace RoVuzizUi
