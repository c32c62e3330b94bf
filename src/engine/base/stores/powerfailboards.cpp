/*
 * Turns the board numbers that System.ini names into a flag bit on the board records, then
 * publishes one board and its first channel in the shared state. LoadPowerFailBoards reads the
 * first key before the move, because the move overwrites it with -1, and passes it on as a
 * fallback for the choice. Once the keys hold -1, a later run moves nothing and chooses from the
 * flags.
 */
#include "engine/base/stores/powerfailboards.h"

#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "platform/files/inifile.h"
#include "records/channel.h"

namespace engine::base {
namespace {

constexpr quint8 watchesMains = 0x01; // of PowerFailFlag
constexpr int noBoard = -1;
constexpr QStringView section = u"Power_Fail_Settings";
constexpr QStringView keys[] = {u"Power_Fail_Board",           u"Power_Fail_Secondary_Board",
                                u"Power_Fail_Tertiary_Board",  u"Power_Fail_Quaternary_Board",
                                u"Power_Fail_Pentanary_Board", u"Power_Fail_Board_6",
                                u"Power_Fail_Board_7",         u"Power_Fail_Board_8"};

Result<void> moveIntoBoardRecords(platform::IniFile &ini, const QString &path)
{
    // With no number left to move, the flags already in the records must survive, so this returns
    // before they are cleared.
    if (std::ranges::all_of(keys, [&](QStringView key) { return ini.readInt(section, key, noBoard) < 0; }))
        return {};
    auto &boards = shared().boards;
    for (auto &board : boards)
        board.PowerFailFlag &= ~watchesMains;
    for (const QStringView key : keys) {
        if (const int number = ini.readInt(section, key, noBoard); boards.has(number))
            boards[number].PowerFailFlag |= watchesMains;
        ini.writeInt(section, key, noBoard);
    }
    // The records go first: if storing them fails, the file keeps its numbers and the next run
    // moves them again.
    return StoreBrdCfg(allRecords).and_then([&] { return ini.save(path); });
}

void choosePowerFailChannel(int board)
{
    Shared &all = shared();
    const auto flagged =
        std::ranges::find_if(all.boards, [](const auto &each) { return each.PowerFailFlag & watchesMains; });
    // Flags on boards 2 and 5 give 2. With no flag, a first key of -1 becomes 0.
    board = flagged != all.boards.end() ? int(flagged - all.boards.begin()) : std::max(board, 0);
    *all.powerFailBoard = qint16(board);

    // Without a channel at position 0 of that board, the published channel keeps its value.
    const auto channel = std::ranges::find_if(
        all.extParams, [&](const auto &each) { return each.BrdNr == board && each.BrdPos == 0; });
    if (channel != all.extParams.end())
        *all.powerFailChannel = qint16(channel - all.extParams.begin());
}

} // namespace

Result<void> LoadPowerFailBoards()
{
    const QString path = systemFile(u"System.ini");
    return platform::IniFile::load(path).and_then([&](platform::IniFile ini) {
        const int firstNamed = ini.readInt(section, keys[0], noBoard);
        return moveIntoBoardRecords(ini, path).map([&] { choosePowerFailChannel(firstNamed); });
    });
}

} // namespace engine::base
