#include "forms/KeptValues.h"

#include "forms/PathField.h"

#include <QComboBox>
#include <QLineEdit>

namespace RoVuzizUi {

QString TakenOverSentence(const QString& values)
{
    return "沿用上次的" + values + "，不适用请更正";
}

KeptValue* KeptValues::add(QWidget* field, const QString& title, KeptValue::Text text)
{
    auto* value = new KeptValue(field, title, std::move(text));
    connect(value, &KeptValue::accepted, this, &KeptValues::served);
    m_used << value;
    return value;
}

KeptValue* KeptValues::add(QLineEdit* field, const QString& title)
{
    auto* value = add(field, title, [field] { return field->text(); });
    connect(field, &QLineEdit::textChanged, this, [this, value] { onFieldChanged(value); });
    connect(field, &QLineEdit::textEdited, this,
            [this, value] { describeData(value); }); // as the same, too
    return value;
}

KeptValue* KeptValues::add(PathField* field, const QString& title)
{
    auto* value = add(field->edit(), title, [field] { return field->path(); });
    connect(field, &PathField::pathChanged, this, [this, value] { renew(value); });
    connect(field, &PathField::pathChosen, this, [this, value] { renew(value); });
    return value;
}

KeptValue* KeptValues::add(QComboBox* field, const QString& title)
{
    auto* value = add(field, title, [field] { return field->currentText(); });
    connect(field, &QComboBox::currentIndexChanged, this, [this, value] { onFieldChanged(value); });
    connect(field, &QComboBox::activated, this, [this, value] { describeData(value); });
    return value;
}

void KeptValues::onFieldChanged(KeptValue* value)
{
    if (value->takeChange())
        describeData(value);
}

void KeptValues::setUsed(const QList<KeptValue*>& values)
{
    for (KeptValue* value : m_used)
        value->showFor({});
    m_used = values;
    refresh();
}

void KeptValues::showData(const JobData& data, bool isWaiting)
{
    m_isWaiting = isWaiting;
    correctData(data);
}

void KeptValues::correctData(const JobData& data)
{
    m_data = data;
    refresh();
}

QString KeptValues::madeWith() const
{
    QStringList names;
    for (const KeptValue* value : m_used)
        names << value->description();
    return names.isEmpty() ? "" : "（" + names.join("，") + "）";
}

void KeptValues::refresh()
{
    for (KeptValue* value : m_used)
        value->showFor(m_data);
}

void KeptValues::nameTakenOver()
{
    QString named, origin;
    const auto nameOrigin = [&] { // unless the value itself does
        named += origin.isEmpty() || named.endsWith(origin) ? "" : "（" + origin + "）";
    };
    for (const KeptValue* value : m_used) {
        if (!value->isTakenOver(m_data))
            continue;
        if (!named.isEmpty()) {
            if (value->job().name != origin)
                nameOrigin();
            named += "、";
        }
        named += value->description();
        origin = value->job().name;
    }
    nameOrigin();
    if (!named.isEmpty())
        emit takenOver(TakenOverSentence(named));
}

void KeptValues::noteResult()
{
    nameTakenOver();
    serveData();
    emit served();
}

void KeptValues::serveData()
{
    for (KeptValue* value : m_used)
        if (!value->isTakenOver(m_data))
            value->serve(m_data);
    m_isWaiting = false;
}

} // namespace RoVuzizUi
