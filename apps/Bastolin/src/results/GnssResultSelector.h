#pragma once

#include "window/GnssStateController.h"

#include <QWidget>

namespace DuVazuVa {

/// The bar "成果类型" above the baseline, precision or quality page. It shows and sets the state's
/// `resultMode` of that view, and says when that mode has no current result, all by itself.
class GnssResultSelector : public QWidget {
public:
    GnssResultSelector(GnssStateController& state, ResultView view);
};

} // namespace DuVazuVa
