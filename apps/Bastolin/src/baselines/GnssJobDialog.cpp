#include "baselines/GnssJobDialog.h"

#include <QDialogButtonBox>
#include <QLayout>
#include <QProgressBar>
#include <QPushButton>

namespace DuVazuVa {

void SetProgressLazily(QProgressBar& bar, int value, int maximum)
{
    bar.setUpdatesEnabled(false);
    bar.setRange(0, maximum);
    bar.setValue(value);
    bar.setUpdatesEnabled(true);
}

GnssJobDialog::GnssJobDialog(QWidget* parent, const QString& title, const QString& cancelText)
    : QDialog(parent, Qt::Dialog | Qt::WindowTitleHint | Qt::CustomizeWindowHint),
      m_buttons(new QDialogButtonBox(QDialogButtonBox::Cancel, this)),
      m_cancel(m_buttons->button(QDialogButtonBox::Cancel))
{
    setWindowTitle(title);
    setMinimumWidth(620);
    m_cancel->setText(cancelText);
    m_cancel->setAutoDefault(false); // a stray Enter mustn't end hours of work
    connect(m_buttons, &QDialogButtonBox::rejected, this, &GnssJobDialog::reject);
}

void GnssJobDialog::reject()
{
    if (!m_cancel->isEnabled())
        return;
    m_cancel->setEnabled(false);
    emit cancelClicked();
}

QWidget* GnssJobDialog::buttonBox() const
{
    return m_buttons;
}

void GnssJobDialog::fitHeight()
{
    layout()->invalidate();
    layout()->activate();
    setFixedHeight(layout()->sizeHint().height());
}

} // namespace DuVazuVa
