#pragma once

#include <QString>
#include <optional>
#include <vector>

// The names by which a procedure's formulas refer to what a channel measures and knows.
namespace formats {

inline constexpr int userVariableCount = 15;
inline constexpr int globalFlagCount = 32;
inline constexpr int smartBatteryDevice = 0x16;

enum class ItemKind {
    Voltage,
    Current,
    Capacity,
    Energy,
    TestTime,
    StepTime,
    Step,
    Cycle,
    ACimp,
    SmbWord,
    SmbValue,
    SmbReadStatus,
    SmbReadAge,
    SmbClientStatus,
    AuxInput,
    AuxMaximum,
    AuxMinimum,
    CanSignal,
    ChamberTemperature,
    ChamberHumidity,
    ChamberInputs,
    Rate,
    Variable,
    Flag,
};

// In the order in which a channel's auxiliary inputs are counted.
enum class AuxKind { Voltage, Thermocouple, Thermistor, Pressure, Resistance, ThermT };

enum class RateKind { CRate, VRate, PRate, RRate, Mass, Volume, Area };

struct Item {
    ItemKind kind{};
    QString text; // as written

    int number = 0; // of a variable, flag or auxiliary input, from 1; a register
    int last = 0;   // of a range of auxiliary inputs
    int device = 0;
    int channel = 0; // the number in brackets behind a rate, variable or flag
    AuxKind auxKind{};
    RateKind rate{};
    quint16 inputMask = 0, inputBits = 0;
    QString signal;
};

// The item with which a text in capitals begins, taking the longest name.
std::optional<Item> itemAt(QStringView text);
// All that a formula names, in the form in which ParseFirst leaves it.
std::vector<Item> itemsIn(QStringView text);

struct AuxName {
    AuxKind kind;
    qsizetype length;
};

std::optional<AuxName> auxNameAt(QStringView text);
bool isNameCharacter(QChar character);

// A formula sees a value as it would be written into its text, and that rounding decides at a threshold.
QString valueText(ItemKind kind, double value);
double roundedAsWritten(ItemKind kind, double value);

inline constexpr int singleDigits = 7;      // of which a single is sure
double roundedTo(int digits, double value); // significant ones

// "A+0x10" gives "A+16".
QString ReplaceHexLiterals(QStringView text);

} // namespace formats
