#pragma once

#include "formats/expression/items.h"

#include <QStringList>

#include <optional>
#include <vector>

// The texts in which a step holds its accesses to a smart battery.
namespace editor {

inline constexpr int noAddress = -1; // nothing is chosen

struct SmbAddress {
    int device = formats::smartBatteryDevice;
    int reg = 0;

    static SmbAddress fromWord(int word) { return {word >> 8 & 0xFF, word & 0xFF}; }
    quint16 word() const { return quint16(device << 8 | reg); }
    bool operator==(const SmbAddress &) const = default;
};

QString hexByteText(int byte); // "0x1F"

// "0X160X09|", in front of the formula of a limit that follows a register.
QString smbVoltPrefix(SmbAddress address);
SmbAddress smbVoltAddress(const QString &limitText);

struct SetSmb {
    bool atEnd = false;
    SmbAddress address{.reg = noAddress};
    bool isByte = false;
    bool bigEndian = false;
    int variable = 1;
    bool i2cWrite = true;

    static SetSmb fromText(const QString &text);
    QString text() const;
};

struct SetSmbExt {
    struct Byte {
        QString value; // a variable, or "0x" and two digits
        QString half;  // of the variable: "High" or "Low"
    };
    static constexpr int mostBytes = 16;

    bool atEnd = false;
    SmbAddress address{.reg = noAddress};
    bool sameAddress = true;
    std::vector<Byte> bytes = {{}};
    bool i2cWrite = true;

    static SetSmbExt fromText(const QString &text);
    QString text() const;
};

// The bytes in the order in which they are sent, as in "34-12"; nothing for what is no list of up to 24.
std::optional<QString> normalisedByteList(QString typed);

} // namespace editor
