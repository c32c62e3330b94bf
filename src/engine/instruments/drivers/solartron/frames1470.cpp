/*
 * Packs commands for a 1470 into frames, cuts the bytes that come back into frames again, and
 * reads calibration constants and state reports from them. A frame is 55 55 00 00, a big-endian
 * length, the payload and AA AA. StateOf1470 carries its exponents and step number from one report
 * to the next, so reports must be taken in the order they came.
 */
#include "engine/instruments/drivers/solartron/frames1470.h"

#include "platform/bytes.h"
#include "platform/oneof.h"
#include "platform/texts/text.h"

#include <QtEndian>

namespace engine::instruments {
namespace {

constexpr QByteArrayView frameStart("\x55\x55\0\0", 4), frameEnd("\xAA\xAA", 2);
constexpr qsizetype lengthAt = 4, payloadAt = 6, itemsAt = 9, itemSize = 4, constantsAt = 289;

constexpr QByteArrayView tagMark("\x80\0", 2);
enum Tag : quint8 { VoltageExponent = 16, CurrentExponent = 17, EndOfTest = 32, StepState = 35 };
constexpr int restingStep = 1, measuringStep = 2;

// A signed fraction in units of 2^-15, scaled by the exponent: 40 00 with exponent 3 is 16384 /
// 4096 = 4.
float readingAt(const char *bytes, int exponent)
{
    constexpr int fractionBits = 15;
    return std::ldexp(float(qFromBigEndian<qint16>(bytes)), exponent - fractionBits);
}

} // namespace

QByteArray frameOf1470(const QString &command)
{
    const QByteArray payload = platform::toAnsi(command);
    // The length counts the whole frame: 3 characters of command give 6 + 3 + 2 = 11.
    const auto length = qToBigEndian(quint16(payloadAt + payload.size() + frameEnd.size()));
    return frameStart.toByteArray().append(platform::bytesOf(length)).append(payload).append(frameEnd);
}

QByteArrayList takeFramesOf1470(QByteArray &received)
{
    QByteArrayList frames;
    for (qsizetype start; (start = received.indexOf(frameStart)) >= 0;) {
        received.remove(0, start);
        if (received.size() < payloadAt)
            break;
        const qsizetype length = qFromBigEndian<quint16>(received.constData() + lengthAt);
        if (received.size() < length)
            break;
        // A length under 8 has no room for head and end. Dropping one byte moves the search past
        // this start; removing a length of 0 would loop forever.
        const bool isFrame = length >= payloadAt + frameEnd.size();
        if (isFrame)
            frames << received.first(length);
        received.remove(0, isFrame ? length : 1);
    }
    return frames;
}

std::optional<TComplexCalData> calibrationIn(QByteArrayView frame)
{
    if (frame.size() < constantsAt + qsizetype(sizeof(TComplexCalData)))
        return std::nullopt;
    return platform::valueAt<TComplexCalData>(frame, constantsAt);
}

StateOf1470::News StateOf1470::take(QByteArrayView frame)
{
    News news = News::None;
    bool hasReading = false;
    for (qsizetype at = itemsAt; at + itemSize <= frame.size(); at += itemSize) {
        const QByteArrayView item = frame.sliced(at, itemSize);
        const auto tag = quint8(item[2]), value = quint8(item[3]);
        if (!item.startsWith(tagMark)) {
            // The first reading is kept, scaled by the exponents known so far. An exponent further
            // on counts from the next report.
            if (std::exchange(hasReading, true))
                continue;
            CellV = readingAt(item.data(), VRangeExponent);
            CellI = readingAt(item.data() + sizeof(qint16), IRangeExponent);
        } else if (tag == VoltageExponent) {
            VRangeExponent = qint8(value);
        } else if (tag == CurrentExponent) {
            IRangeExponent = qint8(value);
        } else if (tag == EndOfTest && platform::isOneOf(value, 1, 4)) {
            // Step1470 follows each step reported, but only a change from 1 to 2 is news; a
            // repeated 2 is not.
            news = News::Ended;
        } else if (tag == StepState && std::exchange(Step1470, value) == restingStep
                   && value == measuringStep) {
            news = News::MeasuringStepBegun;
        }
    }
    return news;
}

} // namespace engine::instruments
