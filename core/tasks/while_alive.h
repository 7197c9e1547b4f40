#pragma once

#include <QPointer>

#include <utility>

// A function to hand to somebody who may call it when its owner is gone: then it does nothing.
template <class Function>
auto while_alive(QObject *owner, Function function)
{
    return [owner = QPointer(owner), function](auto &&...arguments) {
        if (owner)
            function(std::forward<decltype(arguments)>(arguments)...);
    };
}
