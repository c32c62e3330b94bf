#include "autotest/autotest.h"

namespace autotest {
namespace {

// The tag, the sub-address, the data length, a command byte and an address of 0; the text follows.
constexpr char messageHead[] = "B00000DISPLY\x10\0\0\0";
constexpr int boardDigitAt = 4;

struct Display {
    DisplayData text{};
    bool isUnsent = false;
};

Display &displayOf(qint16 auxBoard)
{
    static std::map<qint16, Display> displays;
    return displays[auxBoard];
}

// The boards' replies, with the states of their buttons, come the same way as texts.
bool isText(const DisplayData &data)
{
    return std::ranges::all_of(data, [](char each) { return each >= ' ' && each <= '~'; });
}

} // namespace

qint32 AutoDisplayVersion()
{
    return interfaceVersion;
}

void HandleAutoDisplayData(const qint16 *auxBoard, const DisplayData *data)
{
    if (auxBoard && data && isText(*data) && displayOf(*auxBoard).text != *data)
        displayOf(*auxBoard) = {*data, true};
}

quint8 ReturnAutoDisplayData(const qint16 *auxBoard, const qint16 *board, BoardMessage *message)
{
    if (!auxBoard || !board || !message || !std::exchange(displayOf(*auxBoard).isUnsent, false))
        return 0;
    *message = {};
    std::ranges::copy(displayOf(*auxBoard).text, std::ranges::copy(messageHead, message->begin()).out);
    (*message)[boardDigitAt] = char('0' + *board);
    return 1;
}

} // namespace autotest
