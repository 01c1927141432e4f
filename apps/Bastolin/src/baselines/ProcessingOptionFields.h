#pragma once

#include <QString>

#include <functional>
#include <map>
#include <string>
#include <vector>

class QFormLayout;

namespace DuVazuVa {

/// The editors of the engine options, which are texts by key. The forms own the widgets.
class ProcessingOptionFields {
public:
    using Options = std::map<std::string, std::string>;

    /// Appends the rows to the forms of the three tabs.
    ProcessingOptionFields(QFormLayout* basic, QFormLayout* ambiguity, QFormLayout* errorModel);

    /// An option that is missing or unreadable shows its default.
    void show(const Options& options);
    /// The text of every field; empty where the option should be absent.
    Options read() const;

private:
    struct Field {
        std::string key;
        std::function<void(const QString&)> show;
        std::function<QString()> read;
    };

    void addNamedChoice(QFormLayout* form, const char* label, const char* key,
                        const char* objectName, const char* toolTip,
                        const QList<std::pair<QString, QString>>& textsAndValues);
    void addChoice(QFormLayout* form, const char* label, const char* key, const QStringList& texts);
    void addNumber(QFormLayout* form, const char* label, const char* key, double maximum);
    void addSystems(QFormLayout* form);

    std::vector<Field> m_fields;
};

} // namespace DuVazuVa
