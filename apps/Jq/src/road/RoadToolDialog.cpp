#include "road/RoadToolDialog.h"

#include "files/TextFile.h"
#include "forms/ErrorLabel.h"
#include "tables/TableFileWriter.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFileInfo>
#include <QLineEdit>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>

namespace Jq {

using namespace RoVuzizUi;

void RoadToolDialog::setBody(QLayout* inputs, const QString& runText, const QString& saveText,
                             LayoutItem view)
{
    auto* run = new QPushButton(runText);
    auto* save = new QPushButton(saveText);
    m_error = new ErrorLabel;
    setLayout(Column({inputs, Row({run, save, Stretch()}), m_error, Grow(view)}));
    run->setDefault(true);
    if (m_textView)
        m_textView->setPlaceholderText(QString("选择文件后按“%1”，结果显示在这里").arg(runText));
    connect(run, &QPushButton::clicked, this, [this] {
        forgetResult(); // the files may have changed, and this run may fail
        onRun();
    });
    connect(save, &QPushButton::clicked, this, &RoadToolDialog::onSave);

    const auto forgetOn = [this](const auto& fields, auto changed) {
        for (auto* field : fields)
            connect(field, changed, this, &RoadToolDialog::forgetResult);
    };
    forgetOn(findChildren<PathField*>(), &PathField::pathChosen); // perhaps again, with new content
    forgetOn(findChildren<QDoubleSpinBox*>(), &QDoubleSpinBox::valueChanged);
    forgetOn(findChildren<QSpinBox*>(), &QSpinBox::valueChanged);
    forgetOn(findChildren<QCheckBox*>(), &QCheckBox::toggled);
    forgetOn(findChildren<QComboBox*>(), &QComboBox::currentIndexChanged);
}

void RoadToolDialog::forgetResult()
{
    m_text.clear();
    m_error->hide();
    if (m_textView)
        m_textView->clear();
}

QLayout* RoadToolDialog::textView(const QString& caption)
{
    m_textView = new QPlainTextEdit;
    m_textView->setReadOnly(true);
    m_textView->setLineWrapMode(QPlainTextEdit::NoWrap);
    return Column({caption, m_textView});
}

bool RoadToolDialog::requireFile(const PathField* field, const QString& warning)
{
    if (field->path().isEmpty())
        QMessageBox::warning(this, "提示", warning);
    return !field->path().isEmpty();
}

void RoadToolDialog::showText(const QString& text, const QString& done)
{
    m_text = text;
    if (m_textView)
        m_textView->setPlainText(m_text.remove('\r'));
    m_error->hide();
    emit logInfo(done);
}

void RoadToolDialog::showError(const QString& message)
{
    m_error->showError(message);
    emit logError(message);
}

void RoadToolDialog::onSave()
{
    const SaveTarget target = saveTarget();
    if (m_text.isEmpty()) {
        QMessageBox::warning(this, "提示", target.nothingYet);
        return;
    }
    Chooser chooser = target.chooser;
    chooser.fallback = QFileInfo(findChild<PathField*>()->path()).absolutePath();
    const QString path = ChooseSaveFile(this, chooser);
    if (path.isEmpty())
        return;
    const QByteArray bytes =
        target.format == SaveTarget::Gbk ? JqIO::EncodeGbk(m_text) : m_text.toUtf8();
    const auto outcome = target.format == SaveTarget::Csv ? JqIO::SaveCsvText(path, bytes)
                                                          : JqIO::SaveFile(path, bytes);
    if (outcome != JqIO::SaveOutcome::Saved)
        return showError("无法保存" + target.subject);
    m_error->hide();
    emit logInfo(target.saved + ": " + QFileInfo(path).fileName());
}

PathField* RoadToolDialog::fileField(const Chooser& chooser)
{
    auto* field = new PathField(PathField::OpenFile, chooser);
    field->edit()->setReadOnly(true);
    field->button()->setText("选择...");
    return field;
}

Chooser RoadToolDialog::projectChooser(const QString& key)
{
    return {"选择纬地项目文件", "纬地项目文件(*.prj *.PRJ);;所有文件(*.*)", key};
}

Chooser RoadToolDialog::crossSectionChooser(const QString& key)
{
    return {"选择横断面文件", "横断面文件(*.HDM *.hdm);;所有文件(*.*)", key};
}

Chooser RoadToolDialog::crossSectionSaveChooser(const QString& title, const QString& key)
{
    return {title, "横断面文件(*.HDM);;所有文件(*.*)", key};
}

QDoubleSpinBox* RoadToolDialog::numberField(double least, double most, int decimals, double value)
{
    auto* field = new QDoubleSpinBox;
    field->setDecimals(decimals);
    field->setRange(least, most);
    field->setValue(value);
    return field;
}

} // namespace Jq
