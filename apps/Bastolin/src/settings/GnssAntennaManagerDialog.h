#pragma once

#include "gnss/AntennaRecords.h"

#include <QDialog>

#include <memory>

namespace DuVazuVa {

/// Edits the antenna library in memory. "保存" writes it whole, and only while the file is still
/// the one that was read. What the dialog doesn't show of an entry is carried through.
class GnssAntennaManagerDialog : public QDialog {
    Q_OBJECT
public:
    /// An empty path is the library beside the program.
    explicit GnssAntennaManagerDialog(QWidget* parent, const QString& path = {});
    ~GnssAntennaManagerDialog() override;

    void accept() override;
    void reject() override;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void connectWidgets();
    void load();
    /// Makes this entry (-1: none) the one in the fields.
    void edit(int index);
    /// Fills the lists, with the entry in the fields current in both.
    void showLists();
    /// Takes the fields into their entry. Returns why not, or an empty text.
    [[nodiscard]] std::string commit();
    /// What a click in a list does.
    void switchTo(int index);
    bool succeeded(const std::string& error);
    void addModel();
    void removeModel();
    void reload();
    void openFile();

    struct Impl;
    std::unique_ptr<Impl> m;
    QString m_path;
    std::vector<JqDomain::Gnss::AntennaModel> m_models;
    std::string m_loadedVersion;
    int m_current = -1;
    bool m_dirty = false;
};

} // namespace DuVazuVa
