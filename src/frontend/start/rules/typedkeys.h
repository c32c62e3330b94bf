#pragma once

#include <QString>

#include <optional>

// What keys say that arrive as fast as from a scanner, but may have been typed over a remote desktop.
namespace frontend::start {

constexpr qsizetype shortestCode = 4;

// Some scanners send each key twice. What is too short without the doubles has none.
QString withoutDoubles(const QString &keys);

// That of a command or a channel, also behind what was typed. Nobody types one into a field for anything
// else.
struct Label {
    QString code;
    qsizetype keys = 0; // that it took
};
std::optional<Label> labelAtEnd(const QString &keys);
bool isProcedureLabel(const QString &code);

// "0.050", "10000", "1:30:00" or "1500 mA". A code of digits alone is longer, or begins with a 0.
bool isAmount(const QString &keys);
// In amperes, which no cell takes by thousands.
bool isCurrent(const QString &keys);
// With a decimal sign or a colon.
bool isDecimal(const QString &keys);
bool beginsWithDecimal(const QString &keys);
bool beginsWithCapacity(const QString &keys); // as a cell's code may: "2.5Ah-00821"
bool isDate(const QString &keys);
bool isSentence(const QString &keys);
bool hasSmallWord(const QString &keys); // "of", but not "Lot"
bool hasDigit(const QString &keys);     // as every cell's code

// As one cell's code and the next one's are: "CELL-99" and "CELL-100".
bool isAlike(const QString &one, const QString &other);

} // namespace frontend::start
