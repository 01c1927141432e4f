#include "coordinates/SinglePointPage.h"

#include "coordinates/ParameterSummary.h"
#include "coordinates/PointTables.h"
#include "coordinates/T47ParameterWorkflow.h"
#include "forms/Layouts.h"
#include "text/Utf8.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace RoVuzizUi {

using namespace JqDomain;
using namespace JqAlgorithm;

SinglePointPage::SinglePointPage(const CoordinateContext& context, QWidget* parent)
    : QWidget(parent), m_context(context)
{
    const std::array buttons{new QPushButton("坐标计算"), new QPushButton("坐标反算"),
                             new QPushButton("清空输入")};
    auto* fields = Padded(new QGridLayout, 12, 8);
    for (int i = 0; i < 3; ++i) {
        for (Field* field : {&m_inputs[i], &m_outputs[i]}) {
            *field = {new QLabel, new QLineEdit};
            field->label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
            field->edit->setInputMethodHints(Qt::ImhPreferNumbers);
            field->edit->setMinimumWidth(150); // a whole angle in degrees, minutes and seconds
        }
        m_outputs[i].edit->setReadOnly(true);
        m_outputs[i].label->setMinimumWidth(fontMetrics().horizontalAdvance("北坐标X（反算）:"));
        buttons[i]->setAutoDefault(false);
        const std::initializer_list<QWidget*> line{m_inputs[i].label, m_inputs[i].edit,
                                                   new QLabel("→"),   m_outputs[i].label,
                                                   m_outputs[i].edit, buttons[i]};
        for (int place = 0; QWidget * widget : line)
            fields->addWidget(widget, i, place++);
    }
    m_groups = Padded(Column({Group("单点坐标转换", fields)}), 0, 12);
    setLayout(Column({Stretch(), Row({Stretch(), m_groups, Stretch()}), Stretch()}));
    setTabOrder(m_inputs[0].edit, m_inputs[1].edit);
    setTabOrder(m_inputs[1].edit, m_inputs[2].edit);
    setTabOrder(m_inputs[2].edit, buttons[0]);

    connect(buttons[0], &QPushButton::clicked, this, [this] { emit conversionRequested(false); });
    connect(buttons[1], &QPushButton::clicked, this, [this] { emit conversionRequested(true); });
    for (int i = 0; i < 3; ++i) {
        connect(buttons[2], &QPushButton::clicked, m_inputs[i].edit, &QLineEdit::clear);
        connect(m_inputs[i].edit, &QLineEdit::textChanged, this, &SinglePointPage::clearResult);
    }
    connect(&context.panel, &ParameterPanel::conversionChanged, this,
            &SinglePointPage::clearResult);
}

void SinglePointPage::addGroup(QWidget* widget)
{
    m_groups->addWidget(widget);
}

void SinglePointPage::refreshHeaders()
{
    const auto source = CoordinateCaptions(m_context.panel.kind(ParameterPanel::Source));
    const auto target = m_context.panel.resultCaptions(m_showsInverse);
    for (int i = 0; i < 3; ++i) {
        m_inputs[i].label->setText(source[i] + ':');
        m_outputs[i].label->setText(target[i] + ':');
    }
}

void SinglePointPage::clearResult()
{
    for (const Field& field : m_outputs)
        field.edit->clear();
    m_showsInverse = false;
    refreshHeaders();
}

void SinglePointPage::convertSinglePoint(bool inverse, AngleStyle style)
{
    auto& [panel, log] = m_context;
    TextRow typed;
    for (const Field& field : m_inputs)
        typed.push_back(ToUtf8StdString(field.edit->text().trimmed()));
    const auto source = panel.notation(ParameterPanel::Source);
    const auto input = ReadPoint(typed, 0, source);
    if (!input)
        return log.appendError(ToQString(UnreadableValueMessage(source.kind, input.unreadable)));

    auto& jobs = panel.jobs();
    const JobData present = jobs.dataOf({}, {typed}, 0);
    const auto refuse = [&](const std::string& reason) {
        log.appendError((inverse ? "单点坐标反算失败：" : "单点坐标计算失败：") +
                        ToQString(reason));
    };
    const auto& [set, refusal] = panel.parameters();
    if (!refusal.empty())
        return refuse(refusal);
    const auto targetKind = panel.kind(ParameterPanel::Target);
    const auto result = JqWorkflow::T47ParameterWorkflow::Transform(
        {set, source.kind, targetKind, input.point, inverse});
    const QString doubt = panel.doubtAboutKind(present, result.success);
    if (!result.success)
        return refuse(doubt.isEmpty() ? ExplainT47Failure(result.message) : ToUtf8StdString(doubt));
    const auto texts = FormatPoint({result.x, result.y, result.z}, targetKind, style);
    for (int i = 0; i < 3; ++i)
        m_outputs[i].edit->setText(ToQString(texts[i]));
    m_showsInverse = inverse;
    refreshHeaders();
    jobs.noteResult(
        present, ParameterJobs::Conversion,
        jobs.dataOf({}, {TextRow(texts.begin(), texts.end())}, 0, ParameterPanel::Target));
    log.appendLog((inverse ? "单点坐标反算已执行：" : "单点坐标计算已执行：") + panel.kindNames() +
                  jobs.madeWith());
    if (!doubt.isEmpty())
        log.appendWarning(doubt);
}

} // namespace RoVuzizUi
