#include "forms/KeptValue.h"

#include <QComboBox>
#include <QDir>
#include <QKeyEvent>
#include <QLineEdit>

namespace RoVuzizUi {

KeptValue::KeptValue(QWidget* field, const QString& title, Text text)
    : QLabel("沿用", field), m_title(title), m_text(std::move(text)), m_default(this->text()),
      m_known(m_default)
{
    setStyleSheet("background:#f6c453;color:#3b2a00;border-radius:3px;padding:0 3px;");
    setCursor(Qt::PointingHandCursor);
    hide();
    field->installEventFilter(this);
}

/// Numbers without the zeros that a field adds.
QString KeptValue::text() const
{
    const QString text = m_text();
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber ? QString::number(number, 'g', 12) : text;
}

void KeptValue::belongTo(const JobData& job)
{
    m_job = job;
    showFor(m_shown);
}

void KeptValue::serve(const JobData& present)
{
    m_job.add(present);
    showFor(m_shown);
}

bool KeptValue::takeChange()
{
    const QString now = text();
    return std::exchange(m_known, now) != now;
}

bool KeptValue::isTakenOver(const JobData& present) const
{
    return text() != m_default && present.isElsewhere(m_job);
}

QString KeptValue::description() const
{
    const QString path = QDir::fromNativeSeparators(text());
    return m_title.contains("%1") ? m_title.arg(path.section('/', -2)) : m_title;
}

void KeptValue::showFor(const JobData& present)
{
    m_shown = present;
    const bool isTaken = isTakenOver(present);
    if (isTaken)
        setToolTip("沿用自" + m_job.name + "，点一下即用于现在的数据");
    setVisible(isTaken);
    if (auto* edit = qobject_cast<QLineEdit*>(parentWidget())) // the end of a path says most
        edit->setTextMargins(0, 0, isTaken ? sizeHint().width() + 4 : 0, 0);
}

void KeptValue::accept()
{
    serve(m_shown);
    emit accepted();
}

void KeptValue::place()
{
    adjustSize();
    const auto* field = parentWidget();
    const int arrow = qobject_cast<const QComboBox*>(field) ? 22 : 4;
    move(field->width() - width() - arrow, (field->height() - height()) / 2);
}

bool KeptValue::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Resize || event->type() == QEvent::Show) {
        place();
    } else if (event->type() == QEvent::KeyPress && !isHidden()) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        if (key == Qt::Key_Return || key == Qt::Key_Enter)
            accept();
    }
    return false;
}

} // namespace RoVuzizUi
