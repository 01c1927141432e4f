#pragma once

#include <QColor>
#include <QObject>
#include <QPalette>

#include <functional>

class QMenu;

namespace RoVuzizUi {

/// Keeps a window and everything below it, dialogs and later widgets included, light or dark.
/// It owns their palettes; to colour a widget, give it a style sheet in the suite's light colours
/// (see ThemeColors.cpp) and the dark form follows. Starts in the theme that the user chose for the
/// suite. Owned by the window; make it after the window has its light look.
class SuiteTheme : public QObject {
    Q_OBJECT
public:
    explicit SuiteTheme(QWidget* window, std::function<void(QMenu*)> decorateMenu = {});

    bool isDark() const { return m_dark; }
    /// With `store`, every program's next start opens in this theme too.
    void setDarkTheme(bool dark, bool store);

signals:
    void themeChanged(bool dark);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool isThemed(const QWidget* widget) const;
    void rememberLightPalette(QWidget* widget) const;
    void restyle(QWidget* widget);
    void applyStyleSheet(QWidget* widget) const;
    void applyPalette(QWidget* widget) const;

    QWidget* m_window;
    std::function<void(QMenu*)> m_decorateMenu;
    QPalette m_lightPalette;
    bool m_dark = false;
    bool m_applying = false;
};

/// Whether the widget lies in or below a window whose property "gnssDarkTheme" is set.
bool IsDarkTheme(const QWidget* widget);

/// For a delegate or a model, which has a view's palette but no widget.
bool IsDarkPalette(const QPalette& palette);

/// One of the suite's light colours, in the form that this widget's theme gives it.
QColor ThemedColor(const QWidget* widget, const QColor& light);

} // namespace RoVuzizUi
