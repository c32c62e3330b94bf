#pragma once

#include "platform/result.h"

#include <optional>
#include <vector>

namespace engine::dialogs {

enum class PinDirection { Output, Input };

struct PinPlace {
    explicit PinPlace(int pin);

    int auxBoardAddress, digitalBoard;
    char port;
    int bit;
};

bool isInputPinOn(int pin);

// The pins of the software digital boards of one direction, as the operator is editing them. Pins, channels
// and bits count from 0.
class PinTable
{
public:
    struct Pin {
        std::optional<int> channel, bit;
        bool isOn = false; // under maintenance
        bool operator==(const Pin &) const = default;
    };

    explicit PinTable(PinDirection direction);
    bool operator==(const PinTable &) const = default;

    int count() const { return int(m_pins.size()); }
    const Pin &operator[](int pin) const { return m_pins.at(std::size_t(pin)); }
    // Only outputs: they can then be switched by hand.
    bool isUnderMaintenance() const { return m_isUnderMaintenance; }

    // False while its channel is not available.
    bool mayChange(int pin) const;
    static std::vector<int> availableChannels();
    // Those of its channel that no other pin has.
    std::vector<int> freeBits(int pin) const;

    // The pin loses its bit when the new channel has that elsewhere.
    void setChannel(int pin, std::optional<int> channel);
    void setBit(int pin, std::optional<int> bit) { m_pins.at(std::size_t(pin)).bit = bit; }
    void setOn(int pin, bool on) { m_pins.at(std::size_t(pin)).isOn = on; }

    // Fails, and changes nothing, when it concerns a channel that has been started meanwhile.
    Result<void> save() const;

private:
    Result<void> checkSwitchedPins() const;
    Result<void> switchOutputs() const;

    PinDirection m_direction;
    bool m_isUnderMaintenance;
    std::vector<Pin> m_pins;
};

} // namespace engine::dialogs
