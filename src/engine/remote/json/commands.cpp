/*
 * Fills the binary requests for selection, run control, variables, limits and direct mode from
 * JSON members, and turns the replies back into JSON members. The table at the end ties each
 * request to a form, a fill function and a report function. The fill function runs before the
 * request is handled, the report function on its reply. Fill functions read through Params, which
 * keeps the first error, so they write the record to its end even when a value is bad; the call is
 * then refused before it is handled.
 */
#include "records/remote/commands.h"

#include "engine/base/state/shared.h"
#include "engine/remote/json/translation.h"
#include "records/remote/payload.h"
#include "records/remote/status.h"

// Selecting, stopping and resetting channels, their variables and limits, and the direct mode.
namespace engine::remote::json {
namespace {

using namespace records::remote;

constexpr char illegalSystemType[] = "Illegal system type. This feature only works for type 0";
constexpr std::array safetyKeys{"VSafeMax", "VSafeMin", "ISafeChg", "ISafeDis", "PBatSafeChg", "PBatSafeDis"};
constexpr std::array waveformKeys{"IChgLimit", "IDisLimit",  "VChgLimit",  "VDisLimit", "PChgLimit",
                                  "PDisLimit", "IThreshold", "VThreshold", "PThreshold"};
// The keys stand for consecutive floats by their index, so their order must be that of the
// record's members. The assertion notices a changed count (6 keys are 24 bytes), but not a changed
// order.
static_assert(safetyKeys.size() * sizeof(float) == sizeof(TSafetySpec));
static_assert(waveformKeys.size() * sizeof(float) == sizeof(TAsWFLimit));

// Only here do channels count from 1. One that doesn't exist is named all the same, as the map's last:
// without any, the client's start would take what operators have selected.
void fillSelection(Call &call)
{
    // Replaces whatever "Chan" the call carried, because the channels meant are in the map.
    call.request.Chan = allChannels;
    for (const Value &item : call.params.array("Chans")) {
        const std::size_t channel =
            integerIn(&item, {1, double(base::channelCount())}).value_or(selectionBits) - 1;
        // Existing bits are kept, so a channel named twice does no harm. "Chans": [3, 10] sets bit
        // 2 of byte 0 and bit 1 of byte 1.
        call.request.put(u8(call.request.get<u8>(channel / 8) | 1 << channel % 8), channel / 8);
    }
}

// Accepts lower case too. The length range is what refuses "12", which would be found in "1234". A
// bad value is recorded as the call's error, so callers can go on with the character that comes
// back.
char oneOf(Params &params, const QString &key, QByteArrayView allowed)
{
    const QByteArray text = params.text(key, {1, 1}).toUpper();
    if (text.isEmpty() || !allowed.contains(text))
        params.illegal(key);
    return text.isEmpty() ? '\0' : text.front();
}

// The braces evaluate in written order, so of several bad members the first one here is reported.
// A missing "CurrentRange" wraps to 208 as u8, but the recorded error stops the call before that
// is used.
TAsSetOutputDirectMode setPointIn(Params &params)
{
    return {.Current = params.number("Current"),
            .Voltage = params.number("Voltage"),
            .Power = params.number("Power"),
            .Resistance = params.number("Resistance"),
            .CurrentRange = u8(oneOf(params, "CurrentRange", "1234") - '0'),
            .ChMode = oneOf(params, "ChMode", "CD")};
}

void fillDirectStart(Call &call)
{
    constexpr Range nameLength{1, 250};
    Params &params = call.params;
    const QByteArray name = params.text("TestName", nameLength);
    const TAsSetOutputDirectMode point = setPointIn(params);
    TAsStartDirectMode start{{},
                             point.Current,
                             point.Voltage,
                             point.Power,
                             point.Resistance,
                             point.CurrentRange,
                             point.ChMode,
                             params.number("DataTime"),
                             params.number("DataV"),
                             params.number("DataI")};
    // The record's own name field holds only the mark; the real name goes directly behind the
    // record, padded with blanks to the full field. leftJustified pads without cutting, so
    // nameLength has to stay within the size of LongDirectName.
    start.TestName.fill(longDirectNameMark);
    call.request.put(start);
    putBytes(call.request, sizeof start, name.leftJustified(sizeof(LongDirectName), ' '));
}

Members directStarted(const Answer &answer)
{
    return outcomeOf(answer.reply.get<u8>(),
                     {{1, illegalSystemType},
                      {2, "The channel is not available"},
                      {3, "Failed creating the pseudo test procedure"}},
                     "Unknown reply ");
}

void fillDirectOutput(Call &call)
{
    call.request.put(setPointIn(call.params));
}

Members directOutputSet(const Answer &answer)
{
    return outcomeOf(answer.reply.get<u8>(),
                     {{1, illegalSystemType},
                      {2, "The channel is not active"},
                      {3, "Command sent too fast. There must be at least 100 ms (10 ticks) between commands"},
                      {4, "Direct mode is not active"},
                      {6, "Illegal value of 'Current'"}},
                     "Unknown reply ");
}

void fillVariable(Call &call)
{
    call.request.put(
        TAsSetVAR{u8(call.params.integer("VarNum", {1, variableCount})), call.params.number("Value")});
}

// The keys are a template argument so that each instance is a plain function that fits the table.
// Key number 2 goes to byte 8 of the payload, for example.
template<const auto &keys>
void fillNumbers(Call &call)
{
    for (std::size_t index = 0; index < keys.size(); ++index)
        call.request.put(call.params.number(keys[index]), index * sizeof(float));
}

Members safetyLimits(const Answer &answer)
{
    Members members;
    // The count of members so far doubles as the index of the float, giving offsets 0, 4 and so on
    // up to 20. A member added before the loop would shift them all.
    for (const char *key : safetyKeys)
        members.push_back({key, answer.reply.get<float>(members.size() * sizeof(float))});
    return members;
}

// The code is read as a u16 here, while the direct mode replies are read as a u8.
Members waveformLimitsSet(const Answer &answer)
{
    return outcomeOf(answer.reply.get<u16>(),
                     {{1, "Not in active WF step"},
                      {2, "OK but no limits changed"},
                      {3, "This channel can't keep a VDis limit"}},
                     "Unknown error ");
}

// Without a fill function the request goes out with no payload written. FixedLength replaces the
// client's "Len". Select has no form flags, so its channel is neither tested nor cleared before
// fillSelection sets it.
constexpr Translation translations[] = {
    {Request::Select, 0, fillSelection, reportOk},
    {Request::Suspend, aboutChannel, nullptr, reportOk},
    {Request::Resume, aboutChannel, nullptr, reportOk},
    {Request::Reset, aboutChannel, nullptr, reportOk},
    {Request::Archive, aboutChannel, nullptr, reportOk},
    {Request::StartDirectMode, aboutChannel, fillDirectStart, directStarted},
    {Request::SetDirectOutput, aboutChannel, fillDirectOutput, directOutputSet},
    {Request::SetVariable, aboutChannel | FixedLength, fillVariable, reportOk},
    {Request::SetSafetyLimits, aboutChannel | FixedLength, fillNumbers<safetyKeys>, safetyLimits},
    {Request::SetWaveformLimits, aboutChannel | FixedLength, fillNumbers<waveformKeys>, waveformLimitsSet},
};

} // namespace

// translationOf hands out pointers to single entries, so the table must have static storage.
Translations commandTranslations()
{
    return translations;
}

} // namespace engine::remote::json
