#include "SuitePalettes.h"

namespace SuiteLook {
namespace {

void SetTextColors(QPalette& palette, const QColor& enabled, const QColor& disabled)
{
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText}) {
        palette.setColor(role, enabled);
        palette.setColor(QPalette::Disabled, role, disabled);
    }
}

void SetColors(QPalette& palette,
               std::initializer_list<std::pair<QPalette::ColorRole, const char*>> colors)
{
    for (const auto& [role, color] : colors)
        palette.setColor(role, QColor(color));
}

} // namespace

QPalette LightPalette()
{
    // Every role is set, so that neither a dark desktop nor the dark theme shows through.
    QPalette palette(QColor("#efefef"), QColor("#f3f7fc"));
    SetColors(palette, {{QPalette::Window, "#f3f7fc"},
                        {QPalette::Base, "#ffffff"},
                        {QPalette::Button, "#ffffff"},
                        {QPalette::AlternateBase, "#f7faff"},
                        {QPalette::Mid, "#c3d3e6"},
                        {QPalette::Light, "#ffffff"},
                        {QPalette::Dark, "#9fb0c5"},
                        {QPalette::Highlight, "#2563eb"},
                        {QPalette::Link, "#2563eb"},
                        {QPalette::HighlightedText, "#ffffff"},
                        {QPalette::ToolTipBase, "#ffffff"},
                        {QPalette::ToolTipText, "#1e293b"},
                        {QPalette::PlaceholderText, "#718096"}});
    SetTextColors(palette, QColor("#1e293b"), QColor("#718096"));
    return palette;
}

QPalette DarkPalette()
{
    QPalette palette(QColor("#202020"), QColor("#181818"));
    SetColors(palette, {{QPalette::Window, "#181818"},
                        {QPalette::Base, "#202020"},
                        {QPalette::AlternateBase, "#282828"},
                        {QPalette::Button, "#202020"},
                        {QPalette::Mid, "#3a3a3a"},
                        {QPalette::Light, "#444444"},
                        {QPalette::Dark, "#101010"},
                        {QPalette::Highlight, "#245b91"},
                        {QPalette::HighlightedText, "#ffffff"},
                        {QPalette::Link, "#409eff"},
                        {QPalette::ToolTipBase, "#303030"},
                        {QPalette::ToolTipText, "#e6e6e6"},
                        {QPalette::PlaceholderText, "#a0a0a0"}});
    SetTextColors(palette, QColor("#e6e6e6"), QColor("#858585"));
    return palette;
}

} // namespace SuiteLook
