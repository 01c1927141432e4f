#pragma once

#include <QDialog>

#include <vector>

class QCheckBox;
class QListWidget;
class QPushButton;

namespace DuVazuVa {

/// Collects the observation files to import: chosen one by one, or found in folders by suffix.
class GnssImportOptionsDialog : public QDialog {
public:
    explicit GnssImportOptionsDialog(QWidget* parent);

    /// Absolute, each once, sorted.
    const QStringList& paths() const { return m_paths; }
    /// Remembers the ticked suffixes for the next time; false when they can't be stored.
    [[nodiscard]] bool saveSuffixChoices() const;

private:
    QWidget* buildSuffixGroup();
    void chooseFiles();
    void chooseFolders();
    QStringList tickedPatterns();
    void addFolders(const QStringList& folders, const QStringList& patterns);
    void removeSelected();
    void addPaths(const QStringList& paths);

    std::vector<QCheckBox*> m_suffixes;
    QListWidget* m_list;
    QPushButton* m_import = nullptr;
    QStringList m_paths;
};

} // namespace DuVazuVa
