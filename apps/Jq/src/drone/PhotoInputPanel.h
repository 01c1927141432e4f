#pragma once

#include "drone/DjiPhotoCoordinateRecords.h"
#include "forms/KeptValues.h"

#include <QWidget>

class QCheckBox;
class QLineEdit;
class QListWidget;

namespace Jq {

/// Collects the POS, MRK and T47 files of a photo-coordinate run.
class PhotoInputPanel : public QWidget {
    Q_OBJECT
public:
    /// Exports start beside the flights that were chosen last, until one goes elsewhere: else the
    /// day's second site would be offered the first one's file.
    static constexpr char ExportKey[] = "DjiPhotoCalc/LastExportDir";

    explicit PhotoInputPanel(QWidget* parent = nullptr);

    JqDomain::DjiPhotoCoordinateRequest request() const;
    /// A run with these inputs begins. It names a T47 file that is taken over from others.
    void noteRun();
    /// "（T47参数文件 甲/site.T47）"; empty without one.
    QString madeWith() const;
    /// Once more below the run's long log.
    void nameTakenOver() { m_kept.nameTakenOver(); }

signals:
    /// Also when a file is loaded again, perhaps with new content.
    void changed();
    void logInfo(const QString& message);
    void logWarning(const QString& message);

private:
    using Command = void (PhotoInputPanel::*)();
    QWidget* listGroup(const QString& title, QListWidget* list, Command add, Command import);

    RoVuzizUi::JobData jobData() const;
    int addNewFiles(QListWidget* list, const QStringList& paths);
    void onAddPosFiles();
    void onImportPosDir();
    void onLoadT47();
    void onAddMrkFiles();
    void onImportMrkDir();
    void addPosFiles(const QStringList& files);
    void addMrkFiles(const QStringList& files);
    void loadT47(const QString& path);
    void unloadT47();

    QListWidget* m_posList;
    QListWidget* m_mrkList;
    QLineEdit* m_t47Path;
    QCheckBox* m_readAngles;
    RoVuzizUi::KeptValues m_kept;
    RoVuzizUi::KeptValue* m_keptT47;
};

} // namespace Jq
