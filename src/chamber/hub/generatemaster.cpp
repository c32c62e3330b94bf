/*
 * Turns the tester's comma-separated lists, one entry per chamber, into a file with one section
 * per chamber. GenerateMaster loads the settings, has readLists gather the entries through Lists,
 * and stops if one of them was no number. After that writeChamberCounts updates the files of the
 * types, and writeMaster writes the list of chambers.
 */
#include "chamber/hub/generatemaster.h"

#include "platform/files/inichange.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/devices/chambermode.h"

#include <set>

namespace chamber {
namespace {

constexpr QStringView general = u"General_Settings";

// The lists of the tester's settings, which have an entry for each chamber.
class Lists
{
public:
    Lists(const platform::IniFile &ini, QString section) : m_ini(ini), m_section(std::move(section)) {}

    QStringList list(const QString &key, const QString &fallback) const
    {
        QStringList entries = m_ini.readString(m_section, key, fallback).split(u',');
        for (QString &entry : entries)
            entry = platform::trim(entry);
        return entries;
    }

    // 0 where the list is too short. What is no number goes to `problem`.
    int number(int chamber, const QString &key, const QString &fallback)
    {
        // Chambers count from 1, entries from 0. With "54,61", chamber 2 gets 61 and chamber 3
        // gets 0. The fallback stands for the whole list, so without Multi_Port chamber 1 gets
        // 6767 and chamber 2 gets 0.
        const QString entry = list(key, fallback).value(chamber - 1, "0");
        const auto value = platform::parseInt(entry);
        // The first problem is kept. Reading goes on with 0 in its place, and GenerateMaster
        // throws the result away.
        if (!value && problem.isEmpty()) {
            problem = QString("\"%1\" in %2 of [%3] is not a whole number. No chamber is controlled until it "
                              "is one and "
                              "EVHub is started again.")
                          .arg(entry, key, m_section);
        }
        return value.value_or(0);
    }

    QString problem;

private:
    // A reference, so the settings must outlive this object.
    const platform::IniFile &m_ini;
    QString m_section;
};

formats::ChamberMaster readLists(Lists &lists, int count)
{
    formats::ChamberMaster master;
    for (int chamber = 1; chamber <= count; ++chamber) {
        master.chambers.push_back(
            {.Type = lists.number(chamber, "Multi_Chamber", "0"),
             .Use_IP = lists.number(chamber, "Multi_Use_IP", "0") == 1,
             .Use_COM = lists.number(chamber, "Multi_Use_COM_port", "0") == 1,
             .IP_Address = lists.list("Multi_IP", "192.168.127.251").value(chamber - 1, "0"),
             .Port = lists.number(chamber, "Multi_Port", "6767"),
             .COM_Port = lists.number(chamber, "Multi_COM_No", "0"),
             .COM_Baud = lists.number(chamber, "Multi_COM_Baud", "9600")});
    }
    return master;
}

Result<void> writeChamberCounts(const formats::ChamberMaster &master, const QString &systemFolder)
{
    // A set, so that each file is changed once: types 54, 61 and 54 make three files, those two
    // and the one for several types, which is always included.
    std::set<int> types{records::SeveralChamberTypes};
    for (const auto &run : master.runs())
        types.insert(run.type);
    for (const int type : types) {
        const QString path = QString("%1\\EVType%2.ini").arg(systemFolder).arg(type);
        const auto changed = platform::changeIni(path, [&](platform::IniFile &ini) {
            ini.writeInt(general, u"MaxChambers", qint64(master.chambers.size()));
        });
        // Files changed before the failure stay changed. As the chamber list isn't written then,
        // the next start of the hub comes through here again.
        if (!changed)
            return changed;
    }
    return {};
}

Result<void> writeMaster(const formats::ChamberMaster &master, const QString &systemFolder)
{
    platform::IniFile ini;
    ini.writeInt(general, u"ChamberCount", qint64(master.chambers.size()));
    int number = 0;
    for (const auto &chamber : master.chambers) {
        // Sections are numbered from 1 in the order of the list, so a chamber's place in the
        // settings is its number.
        const QString section = formats::chamberSection(++number);
        ini.writeInt(section, u"Type", chamber.Type);
        ini.writeBool(section, u"Use_IP", chamber.Use_IP);
        ini.writeBool(section, u"Use_COM", chamber.Use_COM);
        ini.writeString(section, u"IP_Address", chamber.IP_Address);
        ini.writeInt(section, u"Port", chamber.Port);
        ini.writeInt(section, u"COM_Port", chamber.COM_Port);
        ini.writeInt(section, u"COM_Baud", chamber.COM_Baud);
    }
    return ini.save(systemFolder + u'\\' + formats::chamberMasterName);
}

} // namespace

Result<void> GenerateMaster(const formats::ChamberKeys &settings, const QString &systemFolder)
{
    const auto ini = platform::IniFile::load(settings.path);
    if (!ini)
        return failure(ini.error());
    Lists lists(*ini, settings.section);
    const QStringList types = lists.list("Multi_Chamber", "0");
    // A missing key gives the same list as a lone "0", so both end here.
    if (types == QStringList("0")) {
        return failure(
            "This tester has chambers of several types, but its settings don't list them. No chamber is "
            "controlled until Multi_Chamber of ["
            + settings.section + "] names the type of each and EVHub is started again.");
    }
    // Multi_Chamber alone decides how many chambers there are; entries beyond that in the other
    // lists are ignored.
    const formats::ChamberMaster master = readLists(lists, int(types.size()));
    // This has to stand before the first write, since problems are noticed while the lists are
    // read.
    if (!lists.problem.isEmpty())
        return failure(lists.problem);
    // The list of chambers comes last: once it is there, nothing of this is written again.
    return writeChamberCounts(master, systemFolder).and_then([&] {
        return writeMaster(master, systemFolder);
    });
}

} // namespace chamber
