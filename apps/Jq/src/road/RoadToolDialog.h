#pragma once

#include "forms/Layouts.h"
#include "forms/PathField.h"
#include "text/Utf8.h"

#include <QDialog>

class QDoubleSpinBox;
class QPlainTextEdit;

namespace RoVuzizUi {
class ErrorLabel;
}

namespace Jq {

/// What the road dialogs share: inputs, a button that makes a file's text, a view of it, and a
/// button that saves this text. A change of any input drops it, so that what is saved always
/// belongs to the inputs that are shown.
class RoadToolDialog : public QDialog {
    Q_OBJECT
public:
    using QDialog::QDialog;

signals:
    void logInfo(const QString& message);
    void logWarning(const QString& message);
    void logError(const QString& message);

protected:
    struct SaveTarget {
        enum Format { Gbk, Utf8, Csv };

        RoVuzizUi::Chooser chooser;
        QString nothingYet; // the warning before the first run
        QString subject;    // as in "无法保存…"
        Format format = Gbk;
        QString saved = subject + "已保存";
    };

    /// Call it once, in the constructor.
    void setBody(QLayout* inputs, const QString& runText, const QString& saveText,
                 RoVuzizUi::LayoutItem view);

    /// The usual view: the text itself, under a caption. It is saved with plain line feeds.
    QLayout* textView(const QString& caption);

    virtual void onRun() = 0;
    /// Empties the view too.
    virtual void forgetResult();
    virtual SaveTarget saveTarget() const = 0;

    /// Warns unless a file was chosen.
    bool requireFile(const RoVuzizUi::PathField* field, const QString& warning);

    /// Takes over the text and logs `done`, or shows and logs why there is none. A message beside
    /// a text tells what is doubtful about it.
    template <class Result>
    void showResult(const Result& result, const QString& done)
    {
        if (result.success)
            showText(ToQString(result.text), done);
        if (!result.message.empty())
            showError(ToQString(result.message));
    }
    void showText(const QString& text, const QString& done);
    void showError(const QString& message);

    static RoVuzizUi::PathField* fileField(const RoVuzizUi::Chooser& chooser);
    static RoVuzizUi::Chooser projectChooser(const QString& key);
    static RoVuzizUi::Chooser crossSectionChooser(const QString& key);
    static RoVuzizUi::Chooser crossSectionSaveChooser(const QString& title, const QString& key);
    static QDoubleSpinBox* numberField(double least, double most, int decimals, double value);

private:
    void onSave();

    QString m_text;
    QPlainTextEdit* m_textView = nullptr;
    RoVuzizUi::ErrorLabel* m_error = nullptr;
};

} // namespace Jq
