#pragma once

namespace engine::devices {

// System events. events/sentences.cpp has their sentences and tells how to take a new number.
namespace ProcessorEvent {
enum : int {
    Programmed = 38,
    NoImages = 39,
    AuxImageMissing = 40,
    CalibrationUndone = 43,
};
} // namespace ProcessorEvent

} // namespace engine::devices
