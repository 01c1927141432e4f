#include "osgb/OsgbToolDialog.h"

#include "app/SuiteApplication.h"
#include "app/UpdateCheck.h"
#include "converter/BatchQuestions.h"
#include "forms/Layouts.h"
#include "osgb/OsgbConverterDialog.h"
#include "osgb/OsgbToDomDsmDialog.h"

#include <QPushButton>
#include <QTabWidget>

namespace Sarvelt {

using namespace RoVuzizUi;

OsgbToolDialog::OsgbToolDialog(QWidget* parent) : QDialog(parent), m_tabs(new QTabWidget)
{
    setWindowTitle("OSGB 转换工具");
    const auto addPage = [this](OsgbPage* page, const QString& title) {
        const int other = 1 - m_tabs->addTab(page, title);
        connect(page, &OsgbPage::processingStateChanged, this, [this, other](bool processing) {
            m_busy = processing;
            m_tabs->setTabEnabled(other, !processing);
        });
    };
    addPage(new OsgbConverterDialog, "OSGB 坐标转换");
    addPage(new OsgbToDomDsmDialog, "DOM/DSM/LAS 成果导出");
    setLayout(Padded(Column({m_tabs, Row({Stretch(), MakeCheckUpdateButton()})}), 8));
    for (QPushButton* button : findChildren<QPushButton*>())
        button->setAutoDefault(false);
    PlaceOnScreen(*this, {900, 650}, {700, 0});
}

void OsgbToolDialog::showExportPage()
{
    m_tabs->setCurrentIndex(1);
}

// The window's close button ends here.
void OsgbToolDialog::reject()
{
    if (!m_busy || ConfirmStop(this))
        QDialog::reject();
}

} // namespace Sarvelt
