#include "raster/DomToolDialog.h"

#include "app/SuiteApplication.h"
#include "app/UpdateCheck.h"
#include "converter/BatchQuestions.h"
#include "forms/Layouts.h"
#include "raster/BackgroundConversion.h"
#include "raster/DomConverterDialog.h"
#include "raster/JqfConverterPage.h"

#include <QPushButton>
#include <QTabWidget>

namespace Drusket {

using namespace RoVuzizUi;

DomToolDialog::DomToolDialog(QWidget* parent)
    : QDialog(parent), m_tabs(new QTabWidget), m_jdomPage(new JqfConverterPage)
{
    setWindowTitle("DOM 转换工具");
    auto* transformPage = new DomConverterDialog;
    transformPage->setWindowFlags(Qt::Widget);
    const int transformTab = m_tabs->addTab(transformPage, "DOM 坐标转换");
    const int jdomTab = m_tabs->addTab(m_jdomPage, "影像转 JDOM");
    setLayout(Padded(Column({Grow(m_tabs), Row({Stretch(), MakeCheckUpdateButton()})}), 8));
    PlaceOnScreen(*this, {920, 680}, {720, 520});

    const auto lockWhileBusy = [this](int otherTab) {
        return [=, this](bool busy) {
            m_busy = busy;
            m_tabs->setTabEnabled(otherTab, !busy);
        };
    };
    transformPage->setBusyChanged(lockWhileBusy(jdomTab));
    m_jdomPage->busyChanged = lockWhileBusy(transformTab);
}

void DomToolDialog::reject()
{
    if (!m_busy || ConfirmStop(this))
        QDialog::reject();
}

void DomToolDialog::applyOptions(const QStringList& arguments)
{
    if (arguments.contains("--page=jqf"))
        m_tabs->setCurrentWidget(m_jdomPage);
    const QString input = ReadOptionValue(arguments, "--input");
    const QString output = ReadOptionValue(arguments, "--output");
    if (!input.isEmpty() || !output.isEmpty())
        m_jdomPage->setPaths(input, output);
}

} // namespace Drusket
