#include "theme/SuiteTheme.h"

#include "RibbonGroup.h"
#include "SuitePalettes.h"
#include "ThemeChoice.h"
#include "theme/ThemeColors.h"

#include <QApplication>
#include <QMenu>
#include <QPointer>
#include <QScopedValueRollback>

namespace RoVuzizUi {
namespace {

constexpr char DarkProperty[] = "gnssDarkTheme";
constexpr char LightPaletteProperty[] = "gnssLightPalette";
constexpr char LightStyleProperty[] = "gnssLightStyle";
constexpr char AppliedStyleProperty[] = "gnssAppliedStyle";

/// A new style sheet can make Qt replace a widget's inner parts, hence the guarded pointers.
QList<QPointer<QWidget>> WithDescendants(QWidget* window)
{
    QList<QPointer<QWidget>> widgets = {window};
    for (QWidget* child : window->findChildren<QWidget*>())
        widgets << child;
    return widgets;
}

} // namespace

SuiteTheme::SuiteTheme(QWidget* window, std::function<void(QMenu*)> decorateMenu)
    : QObject(window), m_window(window), m_decorateMenu(std::move(decorateMenu)),
      m_lightPalette(window->palette())
{
    for (QWidget* widget : WithDescendants(window))
        rememberLightPalette(widget);
    qApp->installEventFilter(this);
    setDarkTheme(SuiteLook::IsDarkThemeChosen(), false);
}

void SuiteTheme::setDarkTheme(bool dark, bool store)
{
    m_dark = dark;
    m_window->setProperty(DarkProperty, dark);
    for (QWidget* widget : WithDescendants(m_window))
        if (widget)
            restyle(widget);
    if (store)
        SuiteLook::ChooseDarkTheme(dark);
    emit themeChanged(dark);
}

bool SuiteTheme::eventFilter(QObject* watched, QEvent* event)
{
    const auto type = event->type();
    const bool concernsLook =
        type == QEvent::Show || type == QEvent::Polish || type == QEvent::StyleChange;
    // The event is asked first: the web engine's objects pass here too, and have no type
    // information, which the undefined-behaviour checks take for damage.
    if (concernsLook && !m_applying && watched->isWidgetType()) {
        if (auto* widget = static_cast<QWidget*>(watched); isThemed(widget))
            restyle(widget);
    }
    return false;
}

bool SuiteTheme::isThemed(const QWidget* widget) const
{
    const auto rootOf = [this](const QWidget* part) {
        while (part != m_window && part->parentWidget())
            part = part->parentWidget();
        return part;
    };
    const QWidget* root = rootOf(widget);
    // The list of a completer has no parent, only the field that it serves. Tabs that aren't placed
    // yet serve a part of themselves, so this is asked once.
    if (root != m_window && root->focusProxy())
        root = rootOf(root->focusProxy());
    return root == m_window;
}

void SuiteTheme::rememberLightPalette(QWidget* widget) const
{
    if (widget->property(LightPaletteProperty).isValid())
        return;
    // What a widget made in the dark has by now came from its parent or the dark style sheet.
    const bool hasOwnColors = !m_dark && widget->testAttribute(Qt::WA_SetPalette);
    QPalette light = hasOwnColors ? widget->palette().resolve(m_lightPalette) : m_lightPalette;
    light.setResolveMask(light.resolveMask() | m_lightPalette.resolveMask());
    widget->setProperty(LightPaletteProperty, light);
}

void SuiteTheme::restyle(QWidget* widget)
{
    const QScopedValueRollback applying(m_applying, true);
    if (auto* menu = qobject_cast<QMenu*>(widget); menu && m_decorateMenu)
        m_decorateMenu(menu);
    rememberLightPalette(widget);
    applyStyleSheet(widget);
    applyPalette(widget);
    widget->update();
}

void SuiteTheme::applyStyleSheet(QWidget* widget) const
{
    // A sheet other than the one applied last was set by the widget's own code, so it is light.
    const QString current = widget->styleSheet();
    if (widget->property(AppliedStyleProperty) != QVariant(current))
        widget->setProperty(LightStyleProperty, current);

    QString sheet = widget->property(LightStyleProperty).toString();
    if (m_dark && !sheet.isEmpty())
        sheet = DarkStyleSheet(sheet);
    if (m_dark && widget == m_window)
        sheet += DarkWindowStyleSheet();
    widget->setProperty(AppliedStyleProperty, sheet);
    if (sheet != current)
        widget->setStyleSheet(sheet);
}

// Under a style sheet a palette is not handed down, so every widget needs its own.
void SuiteTheme::applyPalette(QWidget* widget) const
{
    static const QPalette dark = SuiteLook::DarkPalette();
    if (!m_dark)
        widget->setPalette(widget->property(LightPaletteProperty).value<QPalette>());
    else if (qobject_cast<QxRibbon::RibbonGroup*>(widget))
        widget->setPalette(DarkRibbonGroupPalette());
    else
        widget->setPalette(dark);
}

bool IsDarkTheme(const QWidget* widget)
{
    for (; widget; widget = widget->parentWidget())
        if (widget->property(DarkProperty).toBool())
            return true;
    return false;
}

bool IsDarkPalette(const QPalette& palette)
{
    return palette.color(QPalette::Base).lightness() < 128;
}

QColor ThemedColor(const QWidget* widget, const QColor& light)
{
    return IsDarkTheme(widget) ? QColor(DarkStyleSheet(light.name())) : light;
}

} // namespace RoVuzizUi
