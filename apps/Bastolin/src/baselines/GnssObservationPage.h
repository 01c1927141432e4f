#pragma once

#include "window/GnssPage.h"

class QLabel;
class QLineEdit;
class QPushButton;

namespace DuVazuVa {

class GnssDataTable;

/// The project's observation files, with a filter and a menu that edits several at once. Rows that
/// the filter hides never count as selected.
class GnssObservationPage : public GnssPage {
    Q_OBJECT
public:
    explicit GnssObservationPage(GnssContext& context);

    QStringList selectedObservationIds() const;

protected:
    void refresh() override;
    void showSelection(SelectionOrigin) override;

private:
    void fillTable();
    void fillRow(int row, const JqDomain::Gnss::ObservationFile& file);
    void restoreImportOrder();
    void applyFilter();
    bool showsSelection() const;
    void reportSelection();
    void showContextMenu(const QPoint& position);
    void removeObservations(const std::vector<std::string>& ids);
    using Edit = std::function<std::string(JqWorkflow::GnssProjectController&)>;
    void edit(const QString& title, const Edit& work);

    QLineEdit* m_filter;
    QPushButton* m_antennaManager;
    GnssDataTable* m_table;
    QLabel* m_status;
    std::uint64_t m_filledVersion = 0;
};

} // namespace DuVazuVa
