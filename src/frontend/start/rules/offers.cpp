/*
 * Gathers what the dialog can offer for a start: procedures from the disk, chambers and CAN
 * positions that no channel holds, and a default file name. heldByNoChannel serves both lists of
 * free numbers, and its callers decide what counts as held. The positions are read at each call,
 * so a list shows only that moment.
 */
#include "frontend/start/rules/offers.h"

#include "formats/config/chambermaster.h"
#include "frontend/startup/state/state.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "records/devices/chambermode.h"
#include "records/devices/chambertypes.h"
#include "records/position.h"

namespace frontend::start {
namespace {

enum DefaultName { RandomName = 1, OwnName = 2, RandomNumber = 3 }; // RANDOM_As_Default_Name

int usualChamberCount(int type)
{
    return type == records::AnalogChambers ? settings().Type18MaxChamber
                                           : records::chamberType(type).usualCount;
}

int chamberCount()
{
    constexpr int onSerialPorts = 64;
    const int type = settings().Environmental_Chamber;
    if (type <= 0)
        return 0;
    if (settings().Environmental_Chamber_Use_COM_port)
        return onSerialPorts;
    // A master file without chambers doesn't count, and the INI file of the type is asked instead.
    if (const auto master = formats::readChamberMaster(paths().SysPath);
        type == records::SeveralChamberTypes && master && !master->chambers.empty())
        return int(master->chambers.size());
    // A file that can't be loaded is treated as an empty one, which leaves the usual count.
    return platform::IniFile::load(systemFile(QString("EVType%1.ini").arg(type)))
        .value_or(platform::IniFile())
        .readInt(u"General_Settings", u"MaxChambers", usualChamberCount(type));
}

template<typename Holds>
std::vector<int> heldByNoChannel(int count, Holds holds)
{
    std::vector<int> numbers;
    // Numbers begin at 1 and end at 32767 at the latest; a count of 0 gives an empty list.
    for (int number = 1; number <= std::min<int>(count, std::numeric_limits<qint16>::max()); ++number) {
        if (std::ranges::none_of(state().positions, [&](const auto &held) { return holds(held, number); }))
            numbers.push_back(number);
    }
    return numbers;
}

} // namespace

std::optional<QStringList> listProcedures(const QString &folder, const std::optional<QString> &regimeFolder)
{
    QStringList names = platform::findFiles(folder, "*.000");
    // Nothing is returned only where the folder has no procedure at all, and then regimes aren't
    // looked for. A list emptied by the filter below is still a list.
    if (names.isEmpty())
        return std::nullopt;
    names.removeIf([](const QString &name) { return name.startsWith(u"DO NOT MODIFY TvkNet"); });
    if (regimeFolder) {
        names << platform::findFiles(*regimeFolder, "*.QRF");
        // Sorts regimes in among the procedures instead of leaving them at the end.
        names.sort(Qt::CaseInsensitive);
    }
    return names;
}

std::vector<int> freeChambers()
{
    // A chamber stays held as long as a position names it, whatever the state of that channel.
    return heldByNoChannel(chamberCount(),
                           [](const auto &position, int number) { return position.EVchamber == number; });
}

std::vector<int> freeCanPositions()
{
    return heldByNoChannel(settings().CAN_Channels, [](const auto &position, int number) {
        // An available channel may still carry its old number, which doesn't block it. These
        // numbers count from 1, unlike StartOptions::canPosition.
        return position.CANpos == number && position.Stat != ChannelState::Available;
    });
}

QString defaultFileName()
{
    const int choice = settings().RANDOM_As_Default_Name;
    if (choice == RandomName || choice == RandomNumber)
        return "Random";
    // Any value outside the enum gives an empty name.
    return choice == OwnName ? settings().Default_Filename : QString();
}

bool hasOwnDefaultFileName()
{
    return settings().RANDOM_As_Default_Name == OwnName;
}

} // namespace frontend::start
