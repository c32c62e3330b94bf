#pragma once

#include <QString>

#include <optional>

// The forms that the builder writes for the user.
namespace formulas {

// Whether the text hands the computation to an outside library.
bool isExternal(const QString &formula);

enum class SetTime { AtStart, AtEnd, Maximum, Minimum, Continuously };

// "atMAX: VAR2=VOLT"
struct SetVariable {
    SetTime time = SetTime::AtEnd;
    QString variable;
    QString formula;

    static SetVariable fromText(const QString &text);
    QString text() const;
};

// "0x0f" or "0F". What is not hexadecimal, or is above 255, gives nothing.
std::optional<int> hexAddress(const QString &typed);
// "SMB0X0F", or with a device "SMB0X170X0F".
QString registerItem(const QString &name, int address, std::optional<int> device);

} // namespace formulas
