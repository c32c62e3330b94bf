#include "printing/symbols/qr/segments.h"

namespace printing {
namespace {

using Values = std::span<const int>;

constexpr std::string_view alphanumerics = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ $%*+-./:";

// By encoding
constexpr int modeIndicators[] = {0b0010, 0b0100, 0b0001, 0b1000};
constexpr int countBits[3][4] = {{9, 8, 10, 8}, {11, 16, 12, 10}, {13, 16, 14, 12}};

// How long a run has to be for a mode to pay: N numeric, A and E alphanumeric, B byte.
struct LookAhead {
    std::size_t NB, NA, EB, AN, BN, BA;
};
constexpr LookAhead lookAheads[] = {{4, 6, 6, 13, 6, 11}, {4, 7, 7, 15, 8, 15}, {5, 8, 8, 17, 9, 16}};

bool isDigit(int value)
{
    return value >= '0' && value <= '9';
}

bool isAlphanumeric(int value)
{
    return isByteValue(value) && alphanumerics.find(char(value)) != std::string_view::npos;
}

bool isLetter(int value)
{
    return isAlphanumeric(value) && !isDigit(value);
}

bool isOnlyByte(int value)
{
    return isByteValue(value) && !isAlphanumeric(value);
}

bool runs(Values values, std::size_t length, bool (*belongs)(int))
{
    return values.size() >= length && std::ranges::all_of(values.first(length), belongs);
}

// Whether the run ends early, at a value of the kind `breaker`.
bool breaks(Values values, std::size_t length, bool (*belongs)(int), bool (*breaker)(int))
{
    const Values ahead = values.first(std::min(length, values.size()));
    const auto end = std::ranges::find_if_not(ahead, belongs);
    return end != ahead.end() && breaker(*end);
}

// The mode of the first of `rest`; ENC_AUTO stands for no value before it.
TQRCodeEncoding modeAfter(TQRCodeEncoding before, Values rest, const LookAhead &ahead)
{
    const int value = rest.front();
    if (isKanjiValue(value))
        return ENC_KANJI;
    if (isOnlyByte(value))
        return ENC_BYTE;
    switch (before) {
    case ENC_ALPHA:
        return runs(rest, ahead.AN, isDigit) ? ENC_NUMERIC : ENC_ALPHA;
    case ENC_BYTE:
        return runs(rest, ahead.BA, isLetter)  ? ENC_ALPHA
               : runs(rest, ahead.BN, isDigit) ? ENC_NUMERIC
                                               : ENC_BYTE;
    case ENC_NUMERIC:
        return isLetter(value) ? ENC_ALPHA : ENC_NUMERIC;
    default:
        if (isLetter(value))
            return breaks(rest, ahead.EB, isLetter, isByteValue) ? ENC_BYTE : ENC_ALPHA;
        if (breaks(rest, ahead.NB, isDigit, isOnlyByte))
            return ENC_BYTE;
        return breaks(rest, ahead.NA, isDigit, isAlphanumeric) ? ENC_ALPHA : ENC_NUMERIC;
    }
}

// Each group of values becomes one number in that base, of bits[size of the group] bits.
void addGroups(TBitString &stream, Values values, int base, std::initializer_list<int> bits)
{
    while (!values.empty()) {
        const Values group = values.first(std::min(bits.size(), values.size()));
        int number = 0;
        for (const int value : group)
            number = number * base + int(alphanumerics.find(char(value)));
        stream.addBits(number, bits.begin()[group.size() - 1]);
        values = values.subspan(group.size());
    }
}

void addSegment(TBitString &stream, Values values, TQRCodeEncoding mode, int version)
{
    stream.addBits(modeIndicators[mode], 4);
    stream.addBits(int(values.size()), countBits[(version > 9) + (version > 26)][mode]);
    if (mode == ENC_NUMERIC)
        return addGroups(stream, values, 10, {4, 7, 10});
    if (mode == ENC_ALPHA)
        return addGroups(stream, values, int(alphanumerics.size()), {6, 11});
    for (const int value : values) {
        const int kanji = value - (value < 0xE040 ? 0x8140 : 0xC140);
        mode == ENC_BYTE ? stream.addBits(value, 8)
                         : stream.addBits((kanji >> 8) * 0xC0 + (kanji & 0xFF), 13);
    }
}

} // namespace

bool isByteValue(int value)
{
    return value >= 0 && value <= 0xFF;
}

bool isKanjiValue(int value)
{
    // With a smaller second byte, the 13 bits would be those of another character.
    return ((value >= 0x8140 && value <= 0x9FFC) || (value >= 0xE040 && value <= 0xEBBF))
           && (value & 0xFF) >= 0x40;
}

void addSegments(TBitString &stream, Values values, TQRCodeEncoding encoding, int version)
{
    if (encoding != ENC_AUTO) {
        bool (*const takes[])(int) = {isAlphanumeric, [](int) { return true; }, isDigit, isKanjiValue};
        return addSegment(stream, {values.begin(), std::ranges::find_if_not(values, takes[encoding])},
                          encoding, version);
    }
    const LookAhead &ahead = lookAheads[(version > 8) + (version > 26)];
    TQRCodeEncoding mode = ENC_AUTO;
    while (!values.empty()) {
        mode = modeAfter(mode, values, ahead);
        std::size_t length = 1;
        while (length < values.size() && modeAfter(mode, values.subspan(length), ahead) == mode)
            ++length;
        addSegment(stream, values.first(length), mode, version);
        values = values.subspan(length);
    }
}

} // namespace printing
