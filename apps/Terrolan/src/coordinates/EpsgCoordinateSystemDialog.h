#pragma once

#include <QDialog>

class QTableView;
class QSortFilterProxyModel;

namespace Terrolan {

/// Lets the user search PROJ's database for a projected system that isn't deprecated. The list is
/// read once per process, and stays empty when the database can't be opened.
class EpsgCoordinateSystemDialog : public QDialog {
    Q_OBJECT

public:
    explicit EpsgCoordinateSystemDialog(QWidget* parent = nullptr);

    /// As "EPSG:4547". Both are empty while nothing is chosen.
    QString selectedAuthorityCode() const;
    QString selectedName() const;

private:
    void filterSystems(const QString& text);
    void acceptChoice();
    QString currentText(int column) const;

    QSortFilterProxyModel* m_matches;
    QTableView* m_table;
};

} // namespace Terrolan
