#pragma once

#include "InputOutputPaths.h"
#include "forms/Choosers.h"

#include <QGroupBox>

namespace RoVuzizUi {
class PathField;
}

namespace Jq {

/// The group "数据文件" of the book dialogs: an instrument file and the workbook to make of it.
/// Until the user names a workbook, it proposes one beside the instrument file.
class BookFilesGroup : public QGroupBox {
    Q_OBJECT
public:
    struct Texts {
        QString inputLabel;
        RoVuzizUi::Chooser inputChooser;
        QString missingInputMessage;
        QString outputTitle;
        QString outputKey;    ///< in the last-directory store
        QString outputSuffix; ///< follows the instrument file's base name
    };

    explicit BookFilesGroup(Texts texts, QWidget* parent = nullptr);

    JqDomain::InputOutputPaths paths() const;
    /// Asks for the first path that is missing; empty when both are there.
    QString missingPathMessage() const;

private:
    void onInputPathChanged(const QString& path);

    Texts m_texts;
    RoVuzizUi::PathField* m_input;
    RoVuzizUi::PathField* m_output;
};

} // namespace Jq
