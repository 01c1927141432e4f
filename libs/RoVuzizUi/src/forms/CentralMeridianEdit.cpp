#include "forms/CentralMeridianEdit.h"

#include "coordinates/T47Records.h"

#include <QLineEdit>
#include <QRegularExpressionValidator>

namespace RoVuzizUi {

QLineEdit* MakeCentralMeridianEdit()
{
    static const QRegularExpression pattern(R"(^[0-9]{3}:[0-5][0-9]:[0-5][0-9]\.[0-9]{5}E$)");
    auto* edit = new QLineEdit;
    edit->setInputMask("000:00:00.00000E");
    edit->setText(JqDomain::UnsetCentralMeridianText);
    edit->setValidator(new QRegularExpressionValidator(pattern, edit));
    return edit;
}

} // namespace RoVuzizUi
