/*
 * Builds the requests that start, check and restart tests or store data for the next start, and
 * words their result codes. A fill function puts a fixed record first and then its texts, whose
 * order in the list is part of the layout. Params keeps the first error, and such a call is
 * refused before it is handled. Test names for single channels take another path: they are left in
 * the call, stored just before the request is handled, and their outcome is merged into the reply.
 */
#include "engine/base/events/sysevents.h"
#include "engine/remote/json/translation.h"
#include "engine/remote/requests/commands/startrecords.h"
#include "platform/files/paths.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/remote/commands.h"
#include "records/remote/payload.h"

// Starts, their check, restarts, and what is left for the next start.
namespace engine::remote::json {
namespace {

using namespace records::remote;
using records::i16;

// A name must not be empty; a text may be, but its member must still be there.
constexpr Range nameLength{1, 250}, textLength{0, 250};
// As a u8 the -1 becomes 255, which still counts as true; "CANpos" is stored signed and keeps it.
constexpr Range flag{-1, 255}, canPosition{-1, 32767}; // some clients write -1 for true

// Shared by the replies to StartTest and SetStartData, so a change to a text or code shows in
// both.
constexpr Wording nameTooLong{18, "The maximum length of the data file name is 256 characters."},
    nameExists{19, "Name is not a unique filename."}, invalidEntry{22, "Invalid entry."},
    noChannels{24, "No Channels were selected to be started."};

// A regime's file name stands directly behind that of its first procedure.
QByteArray procedureOrRegime(Params &params)
{
    const Value *named = params.find("RegimeName");
    const std::optional<Regime> regime = named ? findRegime(platform::trim(named->text())) : std::nullopt;
    // A regime that isn't found is no error by itself: "ProcName" is then required, and its
    // absence is what the client is told.
    if (!regime)
        return params.text("ProcName", nameLength);
    const QByteArray joined = platform::toAnsi(regime->firstProcedure + regime->file);
    // This text doesn't pass through Params::text, so its length is checked here: parts of 200 and
    // 60 bytes are refused.
    if (!anyByte.holds(double(joined.size())))
        params.illegal("RegimeName");
    return joined;
}

void fillStart(Call &call)
{
    Params &params = call.params;
    // The list is evaluated from left to right, so a bad "TestName" is reported before a bad
    // procedure or comment.
    const QList<QByteArray> names{params.text("TestName", nameLength), procedureOrRegime(params),
                                  params.text("Comment", textLength), params.text("CANprof", textLength)};
    // The rates other than "Crate", and "Volume" and "Area", are 1 when absent, but an error when
    // present and invalid. The ranges keep each integer within the width it is cast to, apart from
    // the -1 of "AbsTRepAlign".
    call.request.put(TStartData03{.StartDataType = StartForm::LongNames,
                                  .Crate = params.number("Crate"),
                                  .Vrate = params.optionalNumber("Vrate", 1, "rate"),
                                  .Prate = params.optionalNumber("Prate", 1, "rate"),
                                  .Rrate = params.optionalNumber("Rrate", 1, "rate"),
                                  .ChamberNum = u8(params.integer("ChamberNum", anyByte)),
                                  .StartCycle = u16(params.integer("StartCycle", anyWord)),
                                  .TotCycles = u16(params.integer("TotCycles", anyWord)),
                                  .Mass = params.number("Mass"),
                                  .Volume = params.optionalNumber("Volume", 1, "Volume"),
                                  .Area = params.optionalNumber("Area", 1, "Area"),
                                  .VGain = u8(params.integer("VGain", anyByte)),
                                  .AbsTRepAlign = u8(params.integer("AbsTRepAlign", flag)),
                                  .ParallelR = params.number("ParallelR"),
                                  .VDivHiR = params.number("VDivHiR"),
                                  .VDivLoR = params.number("VDivLoR"),
                                  .CANpos = i16(params.integer("CANpos", canPosition))});
    // The names start inside the record, at Names, so they must be written after it or the record
    // would overwrite them.
    putNameBlock(call.request, offsetof(TStartData03, Names), names);
}

Members started(const Answer &answer)
{
    return outcomeOf(answer.reply.get<u16>(),
                     {{10, "Cannot start regimes with more than one channel selected."},
                      {12, "Advanced start is not compatible with regimes."},
                      {14, "No test procedure was selected, please select a test procedure"},
                      {15, "Channel not Active. Jump start impossible"},
                      {16, "Channel not Selected. Advanced start impossible"},
                      {17, "Channel not Suspended, Cannot Restart"},
                      nameTooLong,
                      nameExists,
                      {20, "Name is not a unique filename"},
                      {21, "EV Chamber in use"},
                      invalidEntry,
                      {23, "Channel in use"},
                      noChannels,
                      {25, "EV Chamber in use."}},
                     "Result of Start Test: ");
}

// The order is that of the name block. fillRestart appends a fourth name to this list.
QList<QByteArray> testProcedureAndComment(Params &params)
{
    return {params.text("TestName", nameLength), params.text("ProcName", nameLength),
            params.text("Comment", textLength)};
}

// Uses the record of fillStart, but sets only the C-rate and the chamber and sends three names,
// without "CANprof".
void fillCheck(Call &call)
{
    const QList<QByteArray> names = testProcedureAndComment(call.params);
    call.request.put(TStartData03{.StartDataType = StartForm::LongNames,
                                  .Crate = call.params.number("Crate"),
                                  .ChamberNum = u8(call.params.integer("ChamberNum", anyByte))});
    putNameBlock(call.request, offsetof(TStartData03, Names), names);
}

Members checked(const Answer &answer)
{
    constexpr int otherProblems = 7;
    const int code = answer.reply.get<u16>();
    // This code stands for a list of problems, not one text. The loop fetches event texts until an
    // empty one comes, so the result is an array, which may be empty.
    if (code == otherProblems) {
        Value problems(Value::Kind::Array);
        for (QString text; !(text = base::NextRecentSysEventText()).isEmpty();)
            problems.append(platform::trim(text));
        return outcome(problems);
    }
    return outcomeOf(code,
                     {{1, "Channel not available or selected"},
                      {2, "Procedure does not exist"},
                      {3, "Sub routine procedures do not exist"},
                      {4, "File name exists in Archive"},
                      {5, "Invalid file name"},
                      {6, "Invalid EV chamber number"}},
                     "Unknown problem ");
}

void fillRestart(Call &call)
{
    // In these ranges -1 is what a client sends for a value it doesn't set; orUnchanged has no
    // upper limit but that of a float.
    constexpr Range removable{0, 20}, step{-1, 127}, loops{-1, 32767}, orUnchanged{.min = -1};
    Params &params = call.params;
    QList<QByteArray> names = testProcedureAndComment(params);
    TRestartData data{.StartDataType = StartForm::LongNames,
                      .Crate = params.number("Crate"),
                      .ChamberNum = u8(params.integer("ChamberNum", anyByte)),
                      .Options = u8(params.integer("Options", anyByte))};
    // Read after "Crate", "ChamberNum" and "Options", so errors in those are reported first. It
    // may be empty, but not absent.
    names << params.text("ArchivedTestName", textLength);
    data.RemoveLastDataRecords = u8(params.integer("RemoveLastDataRecords", removable));
    // Both -1 and 0 become step 1.
    data.TestStep = i16(std::max(params.integer("TestStep", step), 1));
    // The cycle and the loop counters keep their -1 in the record.
    data.Cycle = params.integer("Cycle", orUnchanged);
    data.RemainingLoop1 = i16(params.integer("RemainingLoop1", loops));
    data.RemainingLoop2 = i16(params.integer("RemainingLoop2", loops));
    data.RemainingLoop3 = i16(params.integer("RemainingLoop3", loops));
    data.RemainingLoop4 = i16(params.integer("RemainingLoop4", loops));
    // Both times turn -1 into 0, unlike the capacity and energy below, which keep it.
    data.TestTime = std::max(params.number("TestTime", orUnchanged), 0.0f);
    data.StepTime = std::max(params.number("StepTime", orUnchanged), 0.0f);
    data.Capacity = params.number("Capacity", orUnchanged);
    data.Energy = params.number("Energy", orUnchanged);
    call.request.put(data);
    // The names go behind the whole record here, not at a member inside it as for a start.
    putNameBlock(call.request, sizeof data, names);
}

// The codes have their own numbering: 4 is an archived file that doesn't exist here, but a name
// that already exists in the archive in checked. The tables can't be shared.
Members restarted(const Answer &answer)
{
    return outcomeOf(answer.reply.get<u16>(),
                     {{1, "Invalid channel number"},
                      {2, "Channel not available or selected"},
                      {3, "Illegal combination of options"},
                      {4, "Archived file does not exist"},
                      {5, "Procedure from archived file does not exist"},
                      {6, "Illegal test step"},
                      {7, "Cannot start at a blank step type"},
                      {8, "Cannot start at this step type"},
                      {9, "Cannot remove the requested number of data points"}},
                     "Unknown problem ");
}

// Each is "channel|name".
std::vector<TestName> testNamesIn(Params &params)
{
    // Without a list there is no error, just no names.
    const Value *list = params.find("TestNames");
    if (!list || list->kind() != Value::Kind::Array)
        return {};
    std::vector<TestName> names;
    for (const Value &item : list->items()) {
        // Splitting gives at least one part, so first and last exist even for an empty text.
        // "3|cell" gives channel 3 and the name "cell"; "3" alone is refused by the count of
        // parts.
        const QStringList parts = item.text().split(u'|');
        const std::optional<int> channel = platform::parseInt(parts.first());
        // The way through the code page and back leaves the name as its 8-bit form can hold it,
        // and that form is what is tested and kept.
        const QString name = platform::fromAnsi(platform::toAnsi(platform::trim(parts.last())));
        // One bad entry refuses the whole call, good entries included, because carryOut checks for
        // errors before it stores names.
        if (parts.size() == 2 && channel && nameLength.holds(double(name.size()))
            && platform::isPlainFileName(name))
            names.push_back({*channel, name});
        else
            params.missing("TestNames [Invalid/Bad-Format]");
    }
    return names;
}

void fillStartData(Call &call)
{
    constexpr Range cycles{0, 32767};
    Params &params = call.params;
    // "TestName" is optional here: one that is absent, blank or too long counts as empty without
    // an error, which Params::text would record.
    QByteArray name =
        params.find("TestName") ? platform::toAnsi(platform::trim(params.find("TestName")->text())) : "";
    if (!nameLength.holds(double(name.size())))
        name.clear();
    // Set even when the list is empty; carryOut takes the names from here once the call has no
    // errors.
    call.testNames = testNamesIn(params);
    const QByteArray comment = params.text("Comment", textLength);
    const float rate = params.number("Crate");
    // The two lengths are what separates the name from the comment, as the bytes follow each other
    // without a mark: "abc" and "test" give 3, 4 and "abctest". Both are at most 250 and so fit a
    // u8.
    call.request.put(TAsChannelStartData{.StartCycle = u32(params.integer("StartCycle", cycles)),
                                         .TotCycles = u32(params.integer("TotCycles", cycles)),
                                         .CRate = rate,
                                         .TestNameLen = u8(name.size()),
                                         .CommentLen = u8(comment.size())});
    putBytes(call.request, offsetof(TAsChannelStartData, NameComment), name + comment);
}

Members startDataStored(const Answer &answer)
{
    const int code = answer.reply.get<u16>();
    // A taken name shows only when the request itself succeeded: code 0 becomes 19, while a code
    // of 22 stays 22.
    return outcomeOf(code == 0 && answer.call.isNameTaken ? nameExists.code : code,
                     {nameTooLong, nameExists, invalidEntry, noChannels}, "Unknown problem ");
}

// A start may go to one channel or to the selection. CheckStart has no channel test, so a channel
// that doesn't exist goes on as allChannels. The name blocks vary in length, and StartTest and
// CheckStart leave "Len" as the client gave it.
constexpr Translation translations[] = {
    {Request::StartTest, ChannelOrSelection | TellsChannel, fillStart, started},
    {Request::CheckStart, TellsChannel, fillCheck, checked},
    {Request::Restart, aboutChannel, fillRestart, restarted},
    {Request::SetStartData, aboutChannel, fillStartData, startDataStored},
};

} // namespace

// As with the other tables, callers keep pointers to its entries, so it must not become a local.
Translations startTranslations()
{
    return translations;
}

} // namespace engine::remote::json
