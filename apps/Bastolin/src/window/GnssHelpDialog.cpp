#include "window/GnssHelpDialog.h"

#include "app/ProgramFolders.h"
#include "forms/Layouts.h"
#include "window/DialogWidgets.h"

#include <QDesktopServices>
#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QTextBrowser>

namespace DuVazuVa {
namespace {

constexpr char GuidesPage[] = "使用说明.html";

} // namespace

void ShowHelpDialog(QWidget* owner)
{
    QDialog dialog(owner);
    dialog.setWindowTitle("使用说明");
    dialog.resize(820, 600);
    auto* text = new QTextBrowser;
    text->document()->setDocumentMargin(16);
    text->setSource(QUrl("qrc:/Bastolin/Resources/resources/help.html"));
    auto* buttons = MakeCloseBox(&dialog);
    if (const QString tree = JqShared::FindInstalledTreeWith(GuidesPage); !tree.isEmpty())
        QObject::connect(buttons->addButton("全部程序的使用说明", QDialogButtonBox::HelpRole),
                         &QPushButton::clicked, &dialog, [page = tree + '/' + GuidesPage] {
                             QDesktopServices::openUrl(QUrl::fromLocalFile(page));
                         });
    dialog.setLayout(RoVuzizUi::Column({text, buttons}));
    dialog.exec();
}

} // namespace DuVazuVa
