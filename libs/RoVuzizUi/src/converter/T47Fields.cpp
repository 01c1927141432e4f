#include "converter/T47Fields.h"

#include "forms/CentralMeridianEdit.h"
#include "text/AngleText.h"

#include <QLineEdit>
#include <QRegularExpression>

namespace RoVuzizUi {

T47Fields::T47Fields(const Chooser& chooser, QObject* parent)
    : QObject(parent), m_file(new PathField(PathField::OpenFile, chooser)),
      m_t47Meridian(new QLineEdit), m_sourceMeridian(MakeCentralMeridianEdit())
{
    m_t47Meridian->setReadOnly(true);
    m_t47Meridian->setFocusPolicy(Qt::NoFocus);
    m_t47Meridian->setPlaceholderText("加载T47参数后显示");
    for (QLineEdit* edit : {m_file->edit(), m_t47Meridian, m_sourceMeridian})
        connect(edit, &QLineEdit::textChanged, this, &T47Fields::changed);
    connect(m_file, &PathField::pathChosen, this, &T47Fields::fileEntered);
    connect(m_file->edit(), &QLineEdit::editingFinished, this, [this] {
        if (!m_file->edit()->isModified())
            return;
        m_file->edit()->setModified(false);
        emit fileEntered();
    });
}

bool T47Fields::takeParameters(const JqDomain::T47ParameterFileResult& loaded)
{
    if (!loaded.success || !loaded.parameters.IsUsable()) {
        const QString reason = loaded.success ? QString() : QString::fromStdString(loaded.message);
        m_error = reason.isEmpty() ? QString("T47 参数文件校验失败")
                                   : QString("T47 参数文件无效，%1").arg(reason);
        m_parameters = {};
        m_t47Meridian->clear();
        return false;
    }
    m_error.clear();
    m_parameters = loaded.parameters;
    const QString meridian = QString::fromStdString(m_parameters.centralMeridianText);
    m_t47Meridian->setText(meridian);
    // An emptied field still shows the mask's ':' and 'E', so look for a digit that counts.
    static const QRegularExpression nonZeroDigit("[1-9]");
    if (!m_sourceMeridian->text().contains(nonZeroDigit))
        m_sourceMeridian->setText(meridian);
    return true;
}

std::optional<T47Fields::Meridians> T47Fields::meridians() const
{
    Meridians degrees;
    if (!JqShared::ResolveCentralMeridianPair(m_sourceMeridian->text().trimmed().toStdString(),
                                              m_t47Meridian->text().toStdString(), &degrees.source,
                                              &degrees.t47))
        return std::nullopt;
    return degrees;
}

bool T47Fields::isComplete() const
{
    return !m_file->path().isEmpty() && meridians();
}

void T47Fields::setEnabled(bool enabled)
{
    m_file->setEnabled(enabled);
    m_t47Meridian->setEnabled(enabled);
    m_sourceMeridian->setEnabled(enabled);
}

} // namespace RoVuzizUi
