#pragma once

#include "platform/oneof.h"
#include "records/fields.h"
#include "records/procedures/stepkind.h"
#include "records/procedures/stepparam.h"

#include <algorithm>
#include <span>
#include <string_view>

// The codes behind the names in a procedure step.
namespace engine::start {

namespace StepKind = records::StepKind;

namespace Operator {
enum : int {
    Equal = 1,
    AtLeast,
    AtMost,
    Plus,
    Minus,
    BelowPeak,
    RisingD1 = 8,
    FallingD1,
    RisingD2 = 12,
    FallingD2,
    AboveD1 = 16,
    BelowD1,
};
}

// A change over a window of time.
constexpr bool isSlope(int oper)
{
    using namespace Operator;
    return platform::isOneOf(oper, RisingD1, FallingD1, RisingD2, FallingD2, AboveD1, BelowD1);
}

// Compares with earlier values, which no board keeps.
constexpr bool needsHistory(int oper)
{
    return oper == Operator::BelowPeak || isSlope(oper);
}

enum class LimitMode { None, Current, Voltage, Power, Resistance };

inline constexpr std::string_view analyzerAlias = "  FRA   "; // the reader's name for an "  EDA   " step
inline constexpr std::string_view pulseCountMode = "PulseCnt";

template<std::size_t Width>
constexpr std::string_view textOf(const records::Text8<Width> &field)
{
    return {field.data(), Width};
}

constexpr bool isBlank(std::span<const char> field)
{
    return std::ranges::all_of(field, [](unsigned char character) { return character <= ' '; });
}

int stepKindOf(const records::Text8<8> &name);
int endKindOf(const records::Text8<8> &name);
int operatorOf(const records::EndParam &end);
LimitMode LimitModeIndex(const records::Text8<8> &text);

inline int stepKindOf(const records::StepParam &step)
{
    return stepKindOf(step.SType);
}

// The name of such an end is that of its signal.
constexpr bool isCanEnd(const records::EndParam &end)
{
    return end.aiId & 1;
}

// Its board begins a smart charge with next to no current, until the battery has told how much it wants.
bool awaitsBattery(const records::StepParam &step);
// An end that this first current would meet, or that would count from it.
bool endsByBatterysCurrent(const records::StepParam &step, int endKind, int oper);

constexpr bool isDo(int kind)
{
    return kind >= StepKind::Do1 && kind <= StepKind::Do4;
}

constexpr bool isLoop(int kind)
{
    return kind >= StepKind::Loop1 && kind <= StepKind::Loop4;
}

constexpr bool isPulse(int kind)
{
    return kind == StepKind::PulseCharge || kind == StepKind::PulseDischarge;
}

constexpr bool isFunction(int kind)
{
    return kind == StepKind::ChargeFunction || kind == StepKind::DischargeFunction;
}

constexpr bool isEmlp(int kind)
{
    return kind == StepKind::EmlpCharge || kind == StepKind::EmlpDischarge;
}

constexpr bool isImpedance(int kind)
{
    return kind == StepKind::Impedance || kind == StepKind::ChargeImpedance;
}

} // namespace engine::start
