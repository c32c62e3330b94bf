#include "records/remote/system.h"

#include "engine/base/state/arrays.h"
#include "engine/base/values/numbertexts.h"
#include "engine/remote/json/translation.h"
#include "platform/texts/text.h"
#include "records/remote/payload.h"

// The tester and its files, the global flags, and logging in.
namespace engine::remote::json {
namespace {

using namespace records::remote;
using base::UnixTimeToText;

Members versionInfo(const Answer &answer)
{
    const auto info = answer.reply.get<TVersionInfo>();
    const u32 program = info.TvkTest32EXEversion, library = info.TvkTest32DLLVersion;
    return {{"APIVersion", info.APIVersion},
            {"TvkTest32EXEversionMajor", u8(program >> 24)},
            {"TvkTest32EXEversionMinor", u8(program >> 16)},
            {"TvkTest32EXEversionBuild", u16(program)},
            {"TvkTest32DLLversionMajor", u8(library >> 24)},
            {"TvkTest32DLLversionMinor", u8(library >> 16)},
            {"TvkTest32DLLversionBuild", u16(library)},
            {"TvkTest32ExeDT", UnixTimeToText(info.TvkTest32ExeDT)},
            {"TvkTest32DLLDT", UnixTimeToText(info.TvkTest32DLLDT)}};
}

Members systemInfo(const Answer &answer)
{
    const auto info = answer.reply.get<TSystemInfo>();
    return {{"SystemID", platform::trimmedText(info.SystemID)},
            {"SystemType", info.SystemType},
            {"ControllerBoards", info.ControllerBoards},
            {"TestChannels", info.TestChannels},
            {"AuxBoards", info.AuxBoards},
            {"AuxChannels", info.AuxChannels},
            {"SMB1Pos", info.SMB1Pos},
            {"SMB3Pos", info.SMB3Pos},
            {"SMB4Pos", info.SMB4Pos}};
}

bool isAboutProcedure(const Call &call)
{
    return call.request.request() == Request::ProcedureExists;
}

void fillName(Call &call)
{
    constexpr qsizetype mostSent = 512;
    const QByteArray name = call.params.rawText(isAboutProcedure(call) ? "ProcName" : "TestName");
    call.request.Len = u16(name.size());
    putBytes(call.request, 0, name.left(mostSent));
}

Members nameExists(const Answer &answer)
{
    return {{isAboutProcedure(answer.call) ? "ProcedurExists" : "TestNameExists",
             answer.reply.get<u8>() == 1 ? "TRUE" : "FALSE"}};
}

void fillListing(Call &call)
{
    call.request.put(TFileListData{.FileType = FileKind(call.params.integer(
                                       "FileType", {int(FileKind::ActiveData), int(FileKind::Waveform)})),
                                   .Command = ListCommand(call.params.integer("Command", {0, 1}))});
}

Members listing(const Answer &answer)
{
    constexpr qsizetype longestName = 472;
    const auto entry = answer.reply.get<TFileListData>();
    Members members{{"FileType", u8(entry.FileType)},
                    {"Command", u8(entry.Command)},
                    {"NumberOfFiles", entry.NumberOfFiles}};
    if (answer.call.request.get<TFileListData>().Command == ListCommand::Next) {
        const QByteArrayView name =
            payloadBytes(answer.reply, sizeof entry, std::min<qsizetype>(entry.FileNameLength, longestName));
        members.insert(members.end(), {{"Index", entry.Index},
                                       {"FileDate", UnixTimeToText(entry.FileDate)},
                                       {"Size", entry.Size},
                                       {"FileName", platform::fromAnsi(name)}});
    }
    return members;
}

void fillGlobalFlags(Call &call)
{
    const QString digits = platform::fromAnsi(call.params.rawText("GlobFlags"));
    const qint32 flags = base::HexStrToIntDef(digits, 0);
    if (flags != base::HexStrToIntDef(digits, 1))
        call.params.illegal("GlobFlags");
    call.request.put(flags);
}

Members globalFlags(const Answer &)
{
    return {{"New GlobFlags", QString::asprintf("0x%08X", base::arrays().globalFlags)}};
}

void fillLogIn(Call &call)
{
    putNameBlock(call.request, 0,
                 {call.params.rawText("UserID", anyByte), call.params.rawText("Password", anyByte)});
}

Members loggedIn(const Answer &answer)
{
    return outcome(answer.reply.get<u8>() == 1 ? "PASSED" : "FAILED");
}

Members loggedOut(const Answer &answer)
{
    return outcome(answer.reply.get<u8>() == 1 ? "LOGGED OUT" : "LOG OUT FAILED");
}

constexpr Translation translations[] = {
    {Request::VersionInfo, aboutSystem, nullptr, versionInfo},
    {Request::SystemInfo, aboutSystem, nullptr, systemInfo},
    {Request::ProcedureExists, NoChannel, fillName, nameExists},
    {Request::TestNameExists, NoChannel, fillName, nameExists},
    {Request::FileListing, aboutSystem, fillListing, listing},
    {Request::SetGlobalFlags, aboutSystem, fillGlobalFlags, globalFlags},
    {Request::LogIn, aboutSystem, fillLogIn, loggedIn},
    {Request::LogOut, aboutSystem, nullptr, loggedOut},
};

} // namespace

Translations systemTranslations()
{
    return translations;
}

} // namespace engine::remote::json
