#pragma once

namespace engine::instruments {

// System events. events/sentences.cpp has their sentences and tells how to take a new number.
namespace ParStatEvent {
enum : int {
    CannotConnect = 801,
    WrongFileType = 802,
    NotStarted = 803,
    NoFile = 804,
    Overload = 805,
    NoCurrentLimit = 806,
};
} // namespace ParStatEvent

} // namespace engine::instruments
