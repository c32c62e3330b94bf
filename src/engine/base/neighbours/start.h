#pragma once

#include <QtGlobal>

namespace engine::neighbours {

// What lower rooms ask of the start of tests.
struct Start {
    void (*SetPosStatusDLL)(qint32 channel) = [](qint32) {};
};

Start &start();

} // namespace engine::neighbours
