#pragma once

#include "window/GnssPage.h"

class QLabel;

namespace DuVazuVa {

class GnssDataTable;

/// "照片POS成果": every stored photo of every flight, current or not.
class GnssDronePhotoPage : public GnssPage {
    Q_OBJECT
public:
    explicit GnssDronePhotoPage(GnssContext& context);

protected:
    void refresh() override;

private:
    QLabel* m_staleNote;
    GnssDataTable* m_table;
    std::uint64_t m_shownVersion = 0;
};

} // namespace DuVazuVa
