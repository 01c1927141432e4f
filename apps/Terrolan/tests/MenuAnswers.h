#pragma once

#include <QApplication>
#include <QMenu>
#include <QTest>
#include <gtest/gtest.h>

#include <deque>

namespace JqTest {

/// While it lives, it picks these entries from the pop-up menus that open, one for each menu. An
/// empty text, or a menu beyond the last text, is dismissed.
class MenuAnswers : public QObject {
public:
    explicit MenuAnswers(std::initializer_list<QString> entries) : m_entries(entries)
    {
        qApp->installEventFilter(this);
    }
    ~MenuAnswers() override { EXPECT_TRUE(m_entries.empty()) << "a menu didn't open"; }

    /// The enabled entries of each menu that has opened.
    const QList<QStringList>& offered() const { return m_offered; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (auto* menu = qobject_cast<QMenu*>(watched); menu && event->type() == QEvent::Show)
            QMetaObject::invokeMethod(
                menu, [this, menu] { answer(*menu); }, Qt::QueuedConnection);
        return false;
    }

private:
    void answer(QMenu& menu)
    {
        QString wanted;
        if (!m_entries.empty()) {
            wanted = m_entries.front();
            m_entries.pop_front();
        }
        QAction* chosen = nullptr;
        m_offered.emplaceBack();
        for (QAction* action : menu.actions()) {
            if (!action->isEnabled() || action->isSeparator())
                continue;
            m_offered.last() << action->text();
            if (action->text() == wanted)
                chosen = action;
        }
        EXPECT_TRUE(chosen || wanted.isEmpty()) << "not offered: " << wanted.toStdString();
        menu.setActiveAction(chosen);
        if (chosen)
            QTest::keyClick(&menu, Qt::Key_Return);
        else
            menu.close();
    }

    std::deque<QString> m_entries;
    QList<QStringList> m_offered;
};

} // namespace JqTest
