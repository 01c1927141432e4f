#pragma once

#include <QDialog>

class QPushButton;

namespace DuVazuVa {

class GnssDataTable;
class GnssStateController;

/// "架次管理": imports MRK files, and ties each flight to a trajectory and a photo folder. Every
/// change is saved in the project at once.
class GnssDroneFlightDialog : public QDialog {
    Q_OBJECT
public:
    GnssDroneFlightDialog(GnssStateController& state, QWidget* parent);

private:
    void fill();
    QWidget* makeTaskChoice(int flight, const QList<std::pair<QString, QString>>& tasks);
    QWidget* makeFolderButton(int flight);
    void importFiles();
    void rematch();
    void removeCurrent();
    void chooseFolderOf(int flight);
    void finishEdit(const std::string& error);

    GnssStateController& m_state;
    GnssDataTable* m_table;
    QPushButton* m_rematch;
    QPushButton* m_remove;
};

} // namespace DuVazuVa
