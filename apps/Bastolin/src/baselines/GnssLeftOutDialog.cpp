#include "baselines/GnssLeftOutDialog.h"

#include "forms/Layouts.h"
#include "window/DialogWidgets.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPlainTextEdit>

namespace DuVazuVa {

using namespace RoVuzizUi;

GnssLeftOutDialog::GnssLeftOutDialog(const QString& summary, const QStringList& files,
                                     QWidget* parent)
    : QDialog(parent)
{
    setObjectName("gnssLeftOutFiles");
    setWindowTitle("导入观测数据");
    auto* list = new QPlainTextEdit(files.join('\n'));
    list->setReadOnly(true);
    setLayout(column({MakeTextLabel(summary), grow(list), MakeCloseBox(this)}));
    resize(640, 320);
}

} // namespace DuVazuVa
