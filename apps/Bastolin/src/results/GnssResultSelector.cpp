#include "results/GnssResultSelector.h"

#include "forms/Layouts.h"
#include "tables/GnssTexts.h"

#include <QComboBox>
#include <QLabel>

namespace DuVazuVa {

using JqDomain::Gnss::AdjustmentMode;
using namespace RoVuzizUi;

GnssResultSelector::GnssResultSelector(GnssStateController& state, ResultView view)
{
    auto* modes = new QComboBox;
    modes->setObjectName(
        QStringList{"gnssBaselineMode", "gnssPrecisionMode", "gnssQualityMode"}.value(int(view)));
    for (int mode = 0; mode < 4; ++mode)
        modes->addItem(AdjustmentModeName(AdjustmentMode(mode)));
    auto* note = new QLabel;
    note->setWordWrap(true);
    setLayout(Row({"成果类型", modes, Grow(note)}));
    layout()->setContentsMargins(6, 4, 6, 4);

    connect(modes, &QComboBox::currentIndexChanged, this,
            [&state, view](int index) { state.setResultMode(view, AdjustmentMode(index)); });
    connect(&state, &GnssStateController::refreshed, this, [&state, view, modes, note] {
        const QSignalBlocker blocker(modes);
        modes->setCurrentIndex(int(state.resultMode(view)));
        modes->setEnabled(!state.isLocked());
        note->setText(state.currentResult(view) ? "" : "尚无当前有效成果，请计算");
    });
}

} // namespace DuVazuVa
