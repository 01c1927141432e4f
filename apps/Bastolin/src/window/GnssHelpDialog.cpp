#include "window/GnssHelpDialog.h"

#include "forms/Layouts.h"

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
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    dialog.setLayout(RoVuzizUi::column({text, buttons}));
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    dialog.exec();
}

} // namespace DuVazuVa
