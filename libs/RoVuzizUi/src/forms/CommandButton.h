#pragma once

#include <QPushButton>

namespace RoVuzizUi {

/// A button that calls a member function of `owner`.
template <class Owner, class Command>
QPushButton* CommandButton(const char* text, Owner* owner, Command command)
{
    auto* button = new QPushButton(text);
    QObject::connect(button, &QPushButton::clicked, owner, command);
    return button;
}

} // namespace RoVuzizUi
