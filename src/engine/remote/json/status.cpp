#include "records/remote/status.h"

#include "engine/base/state/shared.h"
#include "engine/base/values/numbertexts.h"
#include "engine/remote/json/translation.h"
#include "engine/start/files/channelfiles.h"
#include "platform/texts/text.h"
#include "records/position.h"

// What a channel can do, and what it is doing.
namespace engine::remote::json {
namespace {

using namespace records::remote;
using base::UnixTimeToText;
using platform::trimmedText;

// For a record whose fields are all of one type.
template<typename Field>
Members fieldsInTurn(const TUDPData &reply, std::initializer_list<const char *> keys, Value (*valueOf)(Field))
{
    Members members;
    for (const char *key : keys)
        members.push_back({key, valueOf(reply.get<Field>(members.size() * sizeof(Field)))});
    return members;
}

template<typename Entry>
Members entries(const Answer &answer, const char *key, Value (*valueOf)(Entry))
{
    const TUDPData &reply = answer.reply;
    return {{"Len", reply.Len}, {key, arrayOf(reply.Len, [&](std::size_t at) {
                                     return valueOf(reply.get<Entry>(at * sizeof(Entry)));
                                 })}};
}

template<typename Number>
Value asItIs(Number number)
{
    return number;
}

Value timeOf(UnixTime time)
{
    return UnixTimeToText(time);
}

Value flagsOf(TChannelStatus01 flags)
{
    return objectOf({{"RF1", flags.RF1}, {"RF2", flags.RF2}, {"Stat", flags.Stat}});
}

Value unitOf(AuxUnit unit)
{
    return platform::trim(platform::fieldText(unit).section(QChar(0), 0, 0));
}

Value stepOf(TAsFunctionStatus step)
{
    return objectOf({{"StepNo", step.StepNo}, {"StepType", step.StepType}, {"Option", step.Option}});
}

Value variablesOf(const auto &record)
{
    return arrayOf(variableCount, [&](qsizetype index) { return Value(record.VARs[index]); });
}

void oneChannel(Call &call)
{
    call.request.Len = 1;
}

Members specs(const Answer &answer)
{
    return fieldsInTurn(answer.reply,
                        {"TickSpeed",    "Vmax",     "Vmin",     "VSafeMax",    "VSafeMin",    "IR4Chg",
                         "IR3Chg",       "IR2Chg",   "IR1Chg",   "IR4Dis",      "IR3Dis",      "IR2Dis",
                         "IR1Dis",       "ISafeChg", "ISafeDis", "PBatSafeChg", "PBatSafeDis", "PChanSafeChg",
                         "PChanSafeDis", "PSVChg",   "PSVDis"},
                        asItIs<float>);
}

Members calibrationDates(const Answer &answer)
{
    return fieldsInTurn(
        answer.reply,
        {"VChg", "VDis", "IChgR4", "IDisR4", "IChgR3", "IDisR3", "IChgR2", "IDisR2", "IChgR1", "IDisR1"},
        timeOf);
}

// The reply has only their beginnings.
Members names(const Answer &answer)
{
    const records::VBPositionData &position = base::shared().positions[answer.call.request.Chan];
    return {{"TestName", start::withoutExtension(trimmedText(position.DataFileName))},
            {"Comment", trimmedText(position.TestComment)},
            {"ProcName", trimmedText(position.ProcName)},
            {"ProcDesc", trimmedText(position.ProcComment)}};
}

Members status(const Answer &answer)
{
    const auto now = answer.reply.get<TAsChannelStatus>();
    return {{"RF1", now.RF1},
            {"RF2", now.RF2},
            {"Stat", now.Stat},
            {"LastRecNum", now.RecNum},
            {"Cycle", now.Cycle},
            {"Step", now.Step},
            {"TestTime", now.TestTime},
            {"StepTime", now.StepTime},
            {"Capacity", now.Capacity},
            {"Energy", now.Energy},
            {"Current", now.Current},
            {"Voltage", now.Voltage},
            {"TesterTime", timeOf(now.TesterTime)}};
}

Members variables(const Answer &answer)
{
    const auto record = answer.reply.get<TAsChannelVARS>();
    return {{"GlobFlags", QString::asprintf("0x%08X", record.GlobFlags)}, {"VARs", variablesOf(record)}};
}

Members bulkStatus(const Answer &answer)
{
    Members members{{"Len", answer.reply.Len}};
    for (int index = 0; index < answer.reply.Len; ++index) {
        const auto info = answer.reply.get<TBulkInfo>(index * sizeof(TBulkInfo));
        const Value entry = objectOf({{"RF1", info.RF1},
                                      {"RF2", info.RF2},
                                      {"Stat", info.Stat},
                                      {"Voltage", info.Voltage},
                                      {"Current", info.Current},
                                      {"TestTime", info.TestTime},
                                      {"AUX[0]", info.Aux0},
                                      {"VAR1-15", variablesOf(info)}});
        members.push_back(
            {QString("Ch%1").arg(answer.reply.Chan + index), arrayOf(1, [&](qsizetype) { return entry; })});
    }
    return members;
}

using enum Request;

constexpr Translation translations[] = {
    {ChannelSpecs, TellsChannel, oneChannel, specs},
    {CalibrationDates, TellsChannel, nullptr, calibrationDates},
    {StatusFlags, aboutChannel, nullptr, [](const Answer &a) { return entries(a, "Status", flagsOf); }},
    {Voltages, aboutChannel, nullptr, [](const Answer &a) { return entries(a, "Voltage", asItIs<float>); }},
    {Currents, aboutChannel, nullptr, [](const Answer &a) { return entries(a, "Current", asItIs<float>); }},
    {AuxValues, aboutChannel, nullptr,
     [](const Answer &a) { return entries(a, "AuxValues", asItIs<float>); }},
    {AuxUnits, aboutChannel, nullptr, [](const Answer &a) { return entries(a, "AuxUnit", unitOf); }},
    {FixedNames, aboutChannel, nullptr, names},
    {ChannelStatus, aboutChannel, nullptr, status},
    {Variables, aboutChannel, nullptr, variables},
    {TestTimes, aboutChannel, nullptr,
     [](const Answer &a) { return entries(a, "TestTimes", asItIs<float>); }},
    {EndStatus, aboutChannel, nullptr,
     [](const Answer &a) {
         return fieldsInTurn(a.reply, {"NumOfEnds", "EndNum"}, asItIs<u16>);
     }},
    {StepInfo, aboutChannel, nullptr, [](const Answer &a) { return entries(a, "StepActivity", stepOf); }},
    {BulkStatus, aboutChannel, nullptr, bulkStatus},
    {RemainingLoops, aboutChannel, nullptr,
     [](const Answer &a) {
         return fieldsInTurn(a.reply, {"Loop1", "Loop2", "Loop3", "Loop4"}, asItIs<u16>);
     }},
};

} // namespace

Translations statusTranslations()
{
    return translations;
}

} // namespace engine::remote::json
