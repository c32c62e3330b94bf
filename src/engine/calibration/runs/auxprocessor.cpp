/*
 * Talks to a channel's auxiliary processor and keeps its last answers in `readings` and `adjust`,
 * which are emptied by a request that fails. Both public saves end in `save`, which fetches the
 * present words, lays the typed ones over them, sets the result and only then stores it. When
 * setting or storing fails, the words fetched at the start are sent back.
 */
#include "engine/calibration/runs/auxprocessor.h"

#include "engine/base/state/shared.h"
#include "engine/calibration/channel/maintenance.h"
#include "engine/devices/r950/auxprocessors.h"
#include "engine/devices/r950/neutralvalues.h"
#include "engine/link/wire/boardtable.h"
#include "platform/bytes.h"
#include "platform/texts/numbers.h"
#include "records/system.h"

namespace engine::calibration {
namespace {

using Adjust = AuxProcessor::Adjust;
using Words = std::array<quint16, 6>; // scalars and offsets in turn

constexpr char notSaved[] = "Etherconfig not saved";

template<typename Record>
bool fetch(bool (*get)(int, Record &), int channel, std::optional<Record> &heard)
{
    Record record{};
    heard = get(link::boardNumberOf(channel), record) ? std::optional(record) : std::nullopt;
    return heard.has_value();
}

// The texts take the place of the record's first values.
Result<Adjust> withTexts(const Adjust &present, const QStringList &texts)
{
    // The record is treated as six 16-bit words, so texts go in by index. With the two texts of
    // `saveVsense`, words 0 and 1 change and the other four stay as fetched.
    auto words = platform::valueAt<Words>(platform::bytesOf(present));
    for (int index = 0; index < texts.size(); ++index) {
        const std::optional<qint64> value = platform::parseInt64(texts[index]);
        // Even places are unsigned scalars, odd ones signed offsets: 40000 is accepted as a scalar
        // but refused as an offset. The cast below keeps the bits, so an offset of -5 is held as
        // 65531, and `textsOf` turns it back into -5.
        if (!value || !(index % 2 == 0 ? std::in_range<quint16>(*value) : std::in_range<qint16>(*value)))
            return failure(
                notSaved + QString("\n\"%1\" is not a value that the processor can hold.").arg(texts[index]));
        words.at(index) = quint16(*value);
    }
    return platform::valueAt<Adjust>(platform::bytesOf(words));
}

} // namespace

bool canAdjustAuxProcessors()
{
    return base::settings().SystemType == 6;
}

bool AuxProcessor::fetchReadings()
{
    return fetch(devices::GetAuxPICReadings, m_channel, readings);
}

bool AuxProcessor::fetchAdjust()
{
    fetch(devices::GetAuxPICAdjust, m_channel, adjust);
    adjustHeard();
    return adjust.has_value();
}

bool AuxProcessor::setAdjust(const Adjust &wanted)
{
    Adjust held = wanted;
    adjust =
        devices::SetAuxPICAdjust(link::boardNumberOf(m_channel), held) ? std::optional(held) : std::nullopt;
    adjustHeard();
    // A request that succeeds but leaves other bytes in `held` counts as not set, although
    // `adjust` then shows those bytes.
    return adjust && platform::bytesOf(held) == platform::bytesOf(wanted);
}

Result<void> AuxProcessor::saveAll(const QStringList &texts)
{
    QStringList numbers = texts;
    // Starts at 1, so an unreadable first text reaches `withTexts` as it is and stops the save.
    for (int index = 1; index < numbers.size(); ++index)
        numbers[index] = QString::number(platform::parseInt64(numbers[index]).value_or(0));
    return save(numbers);
}

Result<void> AuxProcessor::saveVsense(const QString &scalar, const QString &offset)
{
    return save({scalar, offset});
}

Result<void> AuxProcessor::save(const QStringList &texts)
{
    if (const Result<void> isFree = checkHoldsNoTest(m_channel); !isFree)
        return isFree;
    if (!fetchAdjust())
        return failure(notSaved);
    // A copy is needed, because `setAdjust` replaces `adjust`.
    const Adjust before = *adjust;
    return withTexts(before, texts).and_then([&](const Adjust &wanted) -> Result<void> {
        if (setAdjust(wanted) && devices::SaveAuxEtherConfig(link::boardNumberOf(m_channel), wanted)) {
            devices::ForgetAuxAdjust(link::boardNumberOf(m_channel));
            calibrated = wanted;
            return {};
        }
        setAdjust(before);
        return failure(notSaved);
    });
}

QStringList AuxProcessor::textsOf(const Adjust &values)
{
    QStringList texts;
    for (const quint16 word : platform::valueAt<Words>(platform::bytesOf(values)))
        texts << QString::number(texts.size() % 2 == 0 ? int(word) : int(qint16(word)));
    return texts;
}

} // namespace engine::calibration
