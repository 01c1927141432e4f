#pragma once

#include "text/AngleText.h"
#include "text/Utf8.h"

#include <QComboBox>

namespace RoVuzizUi {

/// A choice of the four notations; its indexes are those of `JqShared::AngleFormat`.
inline QComboBox* MakeAngleFormatBox(int initial)
{
    namespace Format = JqShared::AngleFormat;
    auto* box = new QComboBox;
    for (int format = Format::Decimal; format <= Format::Symbols; ++format)
        box->addItem(ToQString(JqShared::AngleFormatName(format)));
    box->setCurrentIndex(initial);
    return box;
}

} // namespace RoVuzizUi
