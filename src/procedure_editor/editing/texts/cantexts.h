#pragma once

#include <QStringList>

#include <array>

// The texts in which a step holds its CAN messages and limits.
namespace editor {

// The signals of all profiles under the system's root, sorted.
QStringList LoadCANnames(const QString &root);

struct SendCan {
    static constexpr int highestStandardId = 0x7FF, highestExtendedId = 0x1FFFFFFF;

    bool atEnd = false;
    bool extended = false;
    int identifier = 0;
    int length = 8;
    std::array<int, 8> data{};

    static SendCan fromText(const QString &text);
    QString text() const;
};

struct CanLimits {
    enum Quantity { Current, Voltage, Power, QuantityCount };
    struct Limit {
        QString charge, discharge; // signal names, empty when not used
        QString threshold = "0";
    };
    std::array<Limit, QuantityCount> limits;

    static CanLimits fromText(const QString &text);
    QString text() const;
};

} // namespace editor
