/*
 * Writes the first files of a tester and reads back what its disk already tells. readSetup fills a
 * SystemSetup from System.ini or, without it, from the sizes of the record files, and setUpSystem
 * writes such a SystemSetup out. Whether System.ini exists decides the source in readSetup and
 * whether setUpSystem checks the hardware. The writing steps are chained with and_then, so the
 * first failure skips the rest and is what the caller gets.
 */
#include "calibration/core/setup/systemsetup.h"

#include "formats/config/defaults.h"
#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "platform/files/paths.h"
#include "records/channel.h"
#include "records/devices/auxiliary.h"
#include "records/sharedtable.h"
#include "records/system.h"

namespace calibration {
namespace {

using platform::IniFile;

constexpr int mostBoards = 64;
constexpr QStringView hardware = u"Hardware_Configuration", system = u"System_Settings";

// A file that lacks records gets default ones behind those that it has.
template<typename T>
Result<void> complete(const QString &path, int count, const std::function<T(int)> &defaultOf)
{
    return formats::readRecordBytes(path, sizeof(T), count).and_then([&](QByteArray content) -> Result<void> {
        const int whole = int(content.size() / qsizetype(sizeof(T)));
        // A file with more records than `count` is left as it is, not shortened.
        if (whole >= count)
            return {};
        // An incomplete last record has to go first, or the appended ones would begin at a wrong
        // offset. With a count of 16 and content of 8 records and a half, `whole` is 8, the half
        // is cut off and the defaults 8 to 15 follow.
        content.truncate(whole * qsizetype(sizeof(T)));
        for (int index = whole; index < count; ++index)
            content.append(platform::bytesOf(defaultOf(index)));
        return platform::replaceFile(path, content);
    });
}

// The first two files have a record per channel, Brd.cfg one per controller board. Without
// auxiliary boards the count is 0, so `complete` doesn't write AiData.cfg.
Result<void> writeRecords(const Paths &paths, const SystemSetup &setup)
{
    const int type = setup.SystemType;
    return complete<records::ChParm>(paths.inSystem("ChData.cfg"), setup.MaxChannels, formats::defaultChannel)
        .and_then([&] {
            return complete<records::ExtParam>(
                paths.inSystem("Ext.cfg"), setup.MaxChannels,
                [&](int channel) { return formats::defaultExtension(type, channel); });
        })
        .and_then([&] {
            return complete<records::BrdTypeStruct>(
                paths.inSystem("Brd.cfg"), setup.ChanContBrd,
                [&](int board) { return formats::defaultBoard(type, board); });
        })
        .and_then([&] {
            return complete<records::AiBoardParam>(paths.inSystem("AiData.cfg"), setup.AddInputBrd,
                                                   [](int) { return records::AiBoardParam{}; });
        });
}

Result<void> writeSettings(const Paths &paths, const SystemSetup &setup)
{
    return platform::changeIni(paths.inSystem("System.ini"), [&](IniFile &ini) {
        ini.writeInt(hardware, u"Channel_Controller_Boards", setup.ChanContBrd);
        ini.writeInt(hardware, u"Max_Channels", setup.MaxChannels);
        ini.writeInt(hardware, u"Auxiliary_Input_Boards", setup.AddInputBrd);
        ini.writeInt(system, u"SystemType", setup.SystemType);
        ini.writeString(system, u"Net_Adapter_Name", setup.Net_Adapter_Name);
    });
}

QString descriptionOf(const SystemSetup &setup)
{
    return QString("Channels\tBoards\tSystem type\r\n1-%1\t%2\t%3")
        .arg(setup.MaxChannels)
        .arg(setup.ChanContBrd)
        .arg(setup.SystemType);
}

// A file whose size can't be had counts as 0 records, and the division drops an incomplete last
// one.
int recordsIn(const QString &path, std::size_t size)
{
    return int(platform::fileSize(path).value_or(0) / qint64(size));
}

} // namespace

std::span<const SystemTypeName> systemTypes()
{
    // Static, because the returned span only points to the array. Type 2 isn't listed, so
    // checkHardware refuses it.
    static constexpr SystemTypeName types[] = {{0, "Lab system"}, {1, "500 ms SR"}, {3, "50 ms SR/MR"},
                                               {4, "SR950"},      {5, "SR950"},     {6, "SR950"},
                                               {7, "SR950"}};
    return types;
}

Result<void> checkSystemName(const QString &name)
{
    if (name.size() > longestSystemName)
        return failure(QString("A system's name has at most %1 characters.").arg(longestSystemName));
    if (!platform::isPlainFileName(name) || !platform::canStore(name) || name.contains(u'"'))
        return failure("This can't be the name of a folder. Use letters, digits and blanks.");
    return {};
}

Result<void> checkRootFolder(const QString &folder)
{
    // C:\Trevik\Lab gives the drive C: and the parts Trevik and Lab. A drive alone leaves no parts
    // and is refused. split returns at least one piece, so takeFirst has something to take.
    QStringList parts = folder.split(u'\\');
    const QString drive = parts.takeFirst();
    if (drive.size() != 2 || !drive[0].isLetter() || drive[1] != u':' || parts.isEmpty()
        || !std::ranges::all_of(parts, platform::isPlainFileName) || !platform::canStore(folder))
        return failure("Write the folder with its drive, like C:\\Trevik.");
    return {};
}

bool needsSetup(const Paths &paths)
{
    return !hasSettings(paths) || !formats::hasTesterIdentity(paths.SystemPath);
}

bool hasSettings(const Paths &paths)
{
    return platform::fileExists(paths.inSystem("System.ini"));
}

Result<SystemSetup> readSetup(const Paths &paths)
{
    SystemSetup setup;
    // An identity that can't be read becomes a default one, while a System.ini that is there but
    // can't be read makes the whole call fail.
    setup.identity = formats::readTesterIdentity(paths.SystemPath).value_or(formats::TesterIdentity());
    if (hasSettings(paths)) {
        return readSystemSettings(paths.SystemPath).map([&](const SystemSettings &found) {
            setup.SystemType = found.SystemType;
            setup.ChanContBrd = found.ChanContBrd;
            setup.MaxChannels = found.MaxChannels;
            setup.AddInputBrd = found.AddInputBrd;
            setup.Net_Adapter_Name = found.Net_Adapter_Name;
            return setup;
        });
    }
    // Only System.ini is lost: the records still tell how many there were.
    if (const int channels = recordsIn(paths.inSystem("ChData.cfg"), sizeof(records::ChParm)))
        setup.MaxChannels = channels;
    if (const int boards = recordsIn(paths.inSystem("Brd.cfg"), sizeof(records::BrdTypeStruct)))
        setup.ChanContBrd = boards;
    // Needs no test for 0: above, a 0 would replace the defaults of 8 channels and 1 board, but
    // here it is the default. SystemType stays 0, as it isn't derived from the records.
    setup.AddInputBrd = recordsIn(paths.inSystem("AiData.cfg"), sizeof(records::AiBoardParam));
    return setup;
}

Result<void> checkHardware(const SystemSetup &setup)
{
    // Only controller boards give places for channels. If a type has 8 positions per board, 2
    // boards have 16 places, and channelMapSize may lower that limit further.
    const int places = setup.ChanContBrd * formats::positionsPerBoard(setup.SystemType);
    if (std::ranges::find(systemTypes(), setup.SystemType, &SystemTypeName::type) == systemTypes().end())
        return failure(QString("There is no system type %1.").arg(setup.SystemType));
    // Both kinds of boards share the limit: 60 and 4 pass, 60 and 5 don't.
    if (setup.ChanContBrd < 1 || setup.AddInputBrd < 0 || setup.ChanContBrd + setup.AddInputBrd > mostBoards)
        return failure(QString("A tester has 1 to %1 boards.").arg(mostBoards));
    if (setup.MaxChannels < 1 || setup.MaxChannels > std::min(places, records::channelMapSize))
        return failure(QString("%1 boards of this type have room for 1 to %2 channels.")
                           .arg(setup.ChanContBrd)
                           .arg(std::min(places, records::channelMapSize)));
    return {};
}

Result<void> setUpSystem(const Paths &paths, SystemSetup setup)
{
    setup.identity.description = descriptionOf(setup);
    // With System.ini there the check is skipped, yet the numbers in `setup` are still written.
    // They must be those that readSetup found if the hardware is to stay the same.
    return (hasSettings(paths) ? Result<void>() : checkHardware(setup))
        .and_then([&] { return platform::makeFolders(paths.SystemPath); })
        .and_then([&] { return writeRecords(paths, setup); })
        .and_then([&] { return writeSettings(paths, setup); })
        .and_then([&] { return formats::writeTesterIdentity(paths.SystemPath, setup.identity); })
        .and_then([&]() -> Result<void> {
            // The root file stays untouched when it names this folder already, in upper or lower
            // case. If it can't be read, it is written anew.
            const auto known = formats::readRootConfig();
            if (known && known->systemFolder().compare(paths.SystemPath, Qt::CaseInsensitive) == 0)
                return {};
            return formats::writeRootConfig({paths.TrevikPath, paths.SystemID});
        });
}

} // namespace calibration
