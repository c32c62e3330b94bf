/*
 * Reads which chamber is of which type and groups neighbours of one type into runs.
 * readChamberMaster fills one entry per chamber in ascending order, and runs() relies on that
 * order, since an entry's place is its chamber number less one. chamberKeys tells where either
 * tester software keeps its own chamber type.
 */
#include "formats/config/chambermaster.h"

#include "platform/files/files.h"
#include "platform/files/inifile.h"

#include <algorithm>

namespace formats {
namespace {

constexpr int mostChambers = 255;

} // namespace

ChamberKeys chamberKeys(Tester tester, const QString &systemFolder)
{
    if (tester == Tester::NG)
        return {systemFolder + "\\SystemSettings.ini", "Environmental_Chamber", "Chamber_Type"};
    return {systemFolder + "\\System.ini", "System_Settings", "Environmental_Chamber"};
}

QString chamberSection(int chamber)
{
    return QString::asprintf("Chamber_%03d", chamber);
}

std::vector<ChamberMaster::Run> ChamberMaster::runs() const
{
    std::vector<Run> runs;
    // Type 0 yields no run and also parts its neighbours: types 5, 5, 0, 5, 7 give 5 for chambers
    // 1 to 2, 5 for chamber 4 and 7 for chamber 5.
    for (int chamber = 1; chamber <= int(chambers.size()); ++chamber) {
        const int type = chambers[chamber - 1].Type;
        if (type == 0)
            continue;
        if (runs.empty() || runs.back().type != type || runs.back().chambers.last != chamber - 1)
            runs.push_back({type, {chamber, chamber}});
        runs.back().chambers.last = chamber;
    }
    return runs;
}

Result<ChamberMaster> readChamberMaster(const QString &systemFolder)
{
    const QString path = systemFolder + u'\\' + chamberMasterName;
    // A missing file is a valid, empty result, while one that exists but can't be loaded is passed
    // on as a failure.
    if (platform::isMissing(path))
        return ChamberMaster();
    return platform::IniFile::load(path).map([](const platform::IniFile &ini) {
        ChamberMaster master;
        const int count = ini.readInt(u"General_Settings", u"ChamberCount", mostChambers);
        // Lives outside the loop so that a section without a Type takes the one before it. The
        // other keys aren't carried over and fall back to fixed defaults.
        int type = 0;
        // The clamp keeps a damaged count from making a huge list, and a negative one gives no
        // chambers.
        for (int chamber = 1; chamber <= std::clamp(count, 0, mostChambers + 1); ++chamber) {
            const QString section = chamberSection(chamber);
            type = ini.readInt(section, u"Type", type);
            master.chambers.push_back({.Type = type,
                                       .Use_IP = ini.readBool(section, u"Use_IP", false),
                                       .Use_COM = ini.readBool(section, u"Use_COM", false),
                                       .IP_Address = ini.readString(section, u"IP_Address"),
                                       .Port = ini.readInt(section, u"Port", 0),
                                       .COM_Port = ini.readInt(section, u"COM_Port", 0),
                                       .COM_Baud = ini.readInt(section, u"COM_Baud", 0),
                                       .ComAsAddr = ini.readBool(section, u"ComAsAddr", false)});
        }
        return master;
    });
}

} // namespace formats
