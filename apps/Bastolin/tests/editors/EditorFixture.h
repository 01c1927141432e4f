#pragma once

#include "../GnssWindowFixture.h"
#include "editors/PropertyTree.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>

/// Reads and works the property panel as it is shown now.
class EditorFixture : public JqTest::GnssWindowFixture {
protected:
    using Texts = std::vector<std::string>;

    QWidget& panel() { return *context.pages.propertyArea()->widget(); }
    DuVazuVa::PropertyTree& tree() { return find<DuVazuVa::PropertyTree>("gnssPropertyTree"); }
    QLineEdit& edit(const QString& name) { return find<QLineEdit>(name); }
    std::string text(const QString& editName) { return edit(editName).text().toStdString(); }
    std::string label(const QString& name) { return find<QLabel>(name).text().toStdString(); }
    void push(const QString& name) { find<QAbstractButton>(name).click(); }
    bool isEnabled(const QString& name) { return find<QWidget>(name).isEnabled(); }

    /// Key by key, over what was there.
    void type(const QString& editName, const QString& keys)
    {
        edit(editName).selectAll();
        edit(editName).del();
        for (const QChar key : keys)
            edit(editName).insert(key);
    }

    /// What has been typed and not applied, before another object is selected.
    void dropEdits()
    {
        answers.answer("放弃修改");
        EXPECT_TRUE(state.settleEdits());
    }

    void choose(const QString& comboName, const QString& entry)
    {
        auto& combo = find<QComboBox>(comboName);
        const int index = combo.findText(entry);
        Require(index >= 0, "no entry " + entry.toStdString());
        combo.setCurrentIndex(index);
        emit combo.activated(index);
    }

    Texts groups()
    {
        Texts titles;
        for (int i = 0; i < tree().topLevelItemCount(); ++i)
            titles.push_back(tree().topLevelItem(i)->text(0).toStdString());
        return titles;
    }

    /// The first with this label or title, or null.
    QTreeWidgetItem* row(const QString& rowLabel)
    {
        return tree().findItems(rowLabel, Qt::MatchExactly | Qt::MatchRecursive).value(0);
    }

    std::string value(const QString& rowLabel)
    {
        return row(rowLabel) ? row(rowLabel)->text(1).toStdString() : "(no row)";
    }

    void selectPoint(const QString& name, GnssPageId page)
    {
        show(page);
        selection.selectItem(name, false);
    }

    bool isScreening()
    {
        return window.property("gnssScreeningBusy").toBool() ||
               window.property("gnssPlanarScreeningBusy").toBool();
    }

    [[nodiscard]] bool screeningsEnd()
    {
        return JqTest::waitUntil([this] {
            return controller.ScreeningResult().revision == controller.ObservationRevision() &&
                   controller.PlanarScreeningResult().revision == controller.Revision() &&
                   !isScreening();
        });
    }
};
