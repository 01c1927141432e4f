#include "baselines/ProcessingOptionFields.h"

#include "forms/Layouts.h"
#include "gnss/ProcessingSettings.h"
#include "text/FiniteNumber.h"
#include "text/Utf8.h"
#include "window/NamedWidgets.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLabel>

#include <cmath>

namespace DuVazuVa {
namespace {

double NumberOrDefault(const QString& text, const char* key)
{
    if (const auto number = JqShared::FiniteNumber(text))
        return *number;
    return ToQString(JqDomain::Gnss::DefaultProcessingOptions().at(key)).toDouble();
}

int IntegerOrDefault(const QString& text, const char* key)
{
    return int(std::clamp(NumberOrDefault(text, key), -1e9, 1e9));
}

} // namespace

ProcessingOptionFields::ProcessingOptionFields(QFormLayout* basic, QFormLayout* ambiguity,
                                               QFormLayout* errorModel)
{
    addNamedChoice(basic, "基线解算引擎", "ppk-engine", "gnssPpkEngine",
                   "记录点默认使用共享库；自研库需手动选择。连续轨迹使用共享库。",
                   {{"共享库", "dll"}, {"自研库", "native"}});
    addNamedChoice(basic, "静态解算方式", "static-frequency", "gnssStaticFrequency",
                   "仅用于静态基线", {{"自动", ""}, {"Lc", "lc"}});
    addNumber(basic, "截止高度角 (°)", "pos1-elmask", 89);
    auto* screening = new QLabel("自动");
    screening->setToolTip("自动筛选低质量卫星；成果仍需质量检核。静态暂不支持非零 E/N 天线偏心。");
    basic->addRow("卫星筛选", screening);
    addSystems(basic);

    addChoice(ambiguity, "模糊度策略", "pos2-armode", {"关闭", "连续", "瞬时", "固定并保持"});
    addChoice(ambiguity, "GLONASS 模糊度", "pos2-gloarmode",
              {"关闭", "开启", "自动校准", "固定并保持"});
    addChoice(ambiguity, "BDS 模糊度", "pos2-bdsarmode", {"关闭", "开启"});
    addNumber(ambiguity, "Ratio 阈值", "pos2-arthres", 100000);
    addNumber(ambiguity, "最小 Ratio", "pos2-arthresmin", 100000);
    addNumber(ambiguity, "最大 Ratio", "pos2-arthresmax", 100000);
    addNumber(ambiguity, "最少锁定历元", "pos2-arlockcnt", 10000);
    addNumber(ambiguity, "最少连续固定历元", "pos2-arminfix", 10000);
    addNumber(ambiguity, "周跳阈值 (m)", "pos2-slipthres", 100000);

    addChoice(errorModel, "电离层", "pos1-ionoopt",
              {"关闭", "广播模型", "SBAS", "无电离层组合", "估计 STEC"});
    addChoice(errorModel, "对流层", "pos1-tropopt",
              {"关闭", "Saastamoinen", "SBAS", "估计 ZTD", "估计 ZTD+梯度"});
    addChoice(errorModel, "星历", "pos1-sateph", {"广播星历", "精密星历"});
    addNumber(errorModel, "L1 码相位误差比", "stats-eratio1", 100000);
    addNumber(errorModel, "L2 码相位误差比", "stats-eratio2", 100000);
    addNumber(errorModel, "载波相位固定项 (m)", "stats-errphase", 100000);
    addNumber(errorModel, "载波相位高度角项 (m)", "stats-errphaseel", 100000);
}

void ProcessingOptionFields::show(const Options& options)
{
    for (const Field& field : m_fields) {
        const auto stored = options.find(field.key);
        field.show(stored == options.end() ? QString() : ToQString(stored->second));
    }
}

ProcessingOptionFields::Options ProcessingOptionFields::read() const
{
    Options options;
    for (const Field& field : m_fields)
        options[field.key] = ToUtf8StdString(field.read());
    return options;
}

void ProcessingOptionFields::addNamedChoice(
    QFormLayout* form, const char* label, const char* key, const char* objectName,
    const char* toolTip, const QList<std::pair<QString, QString>>& textsAndValues)
{
    auto* box = Named(objectName, new QComboBox);
    box->setToolTip(toolTip);
    for (const auto& [text, value] : textsAndValues)
        box->addItem(text, value);
    form->addRow(label, box);
    m_fields.push_back(
        {key,
         [box](const QString& text) { box->setCurrentIndex(std::max(0, box->findData(text))); },
         [box] { return box->currentData().toString(); }});
}

void ProcessingOptionFields::addChoice(QFormLayout* form, const char* label, const char* key,
                                       const QStringList& texts)
{
    auto* box = new QComboBox;
    box->addItems(texts);
    form->addRow(label, box);
    m_fields.push_back(
        {key,
         [box, key](const QString& text) { box->setCurrentIndex(IntegerOrDefault(text, key)); },
         [box] { return QString::number(box->currentIndex()); }});
}

void ProcessingOptionFields::addNumber(QFormLayout* form, const char* label, const char* key,
                                       double maximum)
{
    auto* box = new QDoubleSpinBox;
    box->setDecimals(4);
    box->setRange(0, maximum);
    form->addRow(label, box);
    m_fields.push_back(
        {key, [box, key](const QString& text) { box->setValue(NumberOrDefault(text, key)); },
         [box] { return QString::number(box->value(), 'g', 17); }});
}

void ProcessingOptionFields::addSystems(QFormLayout* form)
{
    static constexpr char Key[] = "pos1-navsys";
    const std::vector<std::pair<QCheckBox*, int>> systems = {
        {new QCheckBox("GPS"), 1},   {new QCheckBox("GLONASS"), 4}, {new QCheckBox("Galileo"), 8},
        {new QCheckBox("QZSS"), 16}, {new QCheckBox("BDS"), 32},    {new QCheckBox("NavIC"), 64}};
    auto* line = RoVuzizUi::Row({});
    for (const auto& [box, bit] : systems)
        line->addWidget(box);
    form->addRow("卫星系统", line);

    const auto showBits = [systems](const QString& text) {
        for (const auto& [box, bit] : systems)
            box->setChecked(IntegerOrDefault(text, Key) & bit);
    };
    const auto readBits = [systems] {
        int bits = 0;
        for (const auto& [box, bit] : systems)
            bits += box->isChecked() ? bit : 0;
        return QString::number(bits);
    };
    m_fields.push_back({Key, showBits, readBits});
}

} // namespace DuVazuVa
