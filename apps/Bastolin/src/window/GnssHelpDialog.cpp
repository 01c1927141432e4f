#include "window/GnssHelpDialog.h"

#include "forms/Layouts.h"
#include "window/DialogWidgets.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QTextBrowser>

namespace DuVazuVa {

void ShowHelpDialog(QWidget* owner)
{
    QDialog dialog(owner);
    dialog.setWindowTitle("使用说明");
    dialog.resize(820, 600);
    auto* text = new QTextBrowser;
    text->document()->setDocumentMargin(16);
    text->setSource(QUrl("qrc:/Bastolin/Resources/resources/help.html"));
    dialog.setLayout(RoVuzizUi::column({text, MakeCloseBox(&dialog)}));
    dialog.exec();
}

} // namespace DuVazuVa
