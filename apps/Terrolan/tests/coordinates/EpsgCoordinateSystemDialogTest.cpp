#include "coordinates/EpsgCoordinateSystemDialog.h"

#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"

#include <QLineEdit>
#include <QTableView>
#include <gmock/gmock.h>

using namespace Terrolan;
using namespace JqTest;

TEST(EpsgDialog, ListsEachCurrentProjectedSystemOnceInNumericOrder)
{
    const EpsgCoordinateSystemDialog dialog;
    const QAbstractItemModel* table = dialog.findChild<QTableView*>()->model();
    QList<int> codes;
    for (int row = 0; row < table->rowCount(); ++row)
        codes << table->index(row, 1).data().toString().mid(5).toInt();
    EXPECT_EQ(std::ranges::adjacent_find(codes, std::greater_equal()), codes.end());
    EXPECT_EQ(codes.count(3027), 1);
    EXPECT_FALSE(codes.contains(4326)) << "geographic";
    EXPECT_FALSE(codes.contains(3785)) << "deprecated";
}

TEST(EpsgDialog, SearchesNamesAndCodesAndInsistsOnAChoice)
{
    EpsgCoordinateSystemDialog dialog;
    auto* search = dialog.findChild<QLineEdit*>();
    search->setText("no such system");
    const ModalAnswers answers;
    press(dialog, "确定");
    EXPECT_EQ(answers.lastBox().text, "请选择一个坐标系。");
    EXPECT_NE(dialog.result(), QDialog::Accepted);

    search->setText(" epsg:4547 ");
    EXPECT_EQ(dialog.selectedName(), "CGCS2000 / 3-degree Gauss-Kruger CM 114E");
    search->setText("cgcs2000 / 3-degree gauss-kruger cm 117");
    press(dialog, "确定");
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    EXPECT_EQ(dialog.selectedAuthorityCode(), "EPSG:4548");
}
