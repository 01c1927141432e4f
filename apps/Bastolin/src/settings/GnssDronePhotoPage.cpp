#include "settings/GnssDronePhotoPage.h"

#include "forms/Layouts.h"
#include "gnss/flights/DronePhotoResults.h"
#include "tables/AngleDisplay.h"
#include "tables/GnssDataTable.h"
#include "tables/GnssTableDelegate.h"
#include "window/DialogWidgets.h"

#include <QLabel>

namespace DuVazuVa {

using namespace JqService::Gnss;
using namespace RoVuzizUi;

namespace {

/// A long folder is shortened in front, so that the coordinates stay in sight.
class FolderDelegate : public GnssThemeTableDelegate {
public:
    using GnssThemeTableDelegate::GnssThemeTableDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        constexpr int MostWidth = 180;
        return GnssThemeTableDelegate::sizeHint(option, index)
            .boundedTo({MostWidth, QWIDGETSIZE_MAX});
    }
};

} // namespace

GnssDronePhotoPage::GnssDronePhotoPage(GnssContext& context)
    : GnssPage(context), m_staleNote(MakeTextLabel(StaleDronePhotosText)),
      m_table(MakeDataTable("gnssDronePhotoTable", DronePhotoTableHeaders()))
{
    setObjectName("gnssDronePhotoPage");
    m_table->allowColumnResizing();
    m_table->setEmptyText(NoDronePhotosText);
    m_table->setItemDelegateForColumn(0, new FolderDelegate(m_table));
    m_table->setTextElideMode(Qt::ElideLeft);
    m_table->setWordWrap(false);
    auto* angles =
        CreateAngleDisplayBar(m_table, DronePhotoLatitudeColumn, DronePhotoLongitudeColumn);
    setLayout(Padded(Column({m_staleNote, angles, Grow(m_table)}), 0));
}

void GnssDronePhotoPage::refresh()
{
    if (const auto version = state().dataVersion();
        std::exchange(m_shownVersion, version) == version)
        return;
    const auto flags = controller().DronePhotoState();
    m_staleNote->setVisible(flags.hasPhotoResults && !flags.photoResultsCurrent);
    std::size_t count = 0;
    for (const auto& flight : project().droneFlights)
        count += flight.photos.size();
    const TableFill fill(m_table, count);
    for (int index = 0; const auto& flight : project().droneFlights)
        for (const auto& photo : flight.photos) {
            m_table->setRow(index, DronePhotoTableRow(flight, photo));
            QTableWidgetItem* folder = m_table->cell(index++, 0);
            folder->setToolTip(folder->text());
        }
}

} // namespace DuVazuVa
