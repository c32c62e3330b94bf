/*
 * Works out which chambers this controller serves and how to reach them. readConfiguration() takes
 * the type from the tester's ini file; for a single type it builds one main link from the same
 * section and adds the type's serial settings. With several types it goes to the chamber master
 * instead, picks the run of chambers that `instance` names and gives each chamber a link of its
 * own. mainLinkOf() and defaultAddressOf() look there first and fall back on the main link.
 * Failures to load come back in the Result.
 */
#include "chamber/core/configuration.h"

#include "platform/files/inichange.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/devices/chambermode.h"

namespace chamber {
namespace {

// "9600,n,8,1"
platform::SerialSettings serialSettings(const QString &text)
{
    // Missing items read as empty, so a short text gives no parity, eight data bits and one stop
    // bit, and without a number the default baud rate stays. "19200,E,7,2" gives 19200 baud, even
    // parity, seven data bits and two stop bits.
    const QStringList items = text.toLower().split(u',');
    const auto item = [&](int index) { return platform::trim(items.value(index)); };
    const QString parity = item(1);
    platform::SerialSettings settings;
    settings.baud = platform::parseInt(item(0)).value_or(settings.baud);
    settings.parity = parity == u"e"   ? platform::Parity::Even
                      : parity == u"o" ? platform::Parity::Odd
                                       : platform::Parity::None;
    settings.sevenDataBits = item(2) == u"7";
    settings.twoStopBits = item(3) == u"2";
    return settings;
}

Result<platform::SerialSettings> serialSettingsOf(const QString &systemFolder, int type)
{
    return platform::IniFile::load(systemFolder + "\\RUdode5.ini").map([type](const platform::IniFile &ini) {
        return serialSettings(
            ini.readString("EVType" + QString::number(type), u"Port_Settings", "9600,n,8,1"));
    });
}

MainLinkSettings mainLinkIn(const platform::IniFile &ini, const QString &section)
{
    MainLinkSettings link;
    link.usesIp = ini.readInt(section, u"Environmental_Chamber_Use_IP", 0) == 1;
    // IP goes before a port's number: with both keys at 1 the link uses IP and isComPortAddress
    // stays false.
    link.isComPortAddress =
        !link.usesIp && ini.readInt(section, u"Environmental_Chamber_Use_COM_port", 0) == 1;
    link.address = platform::trim(ini.readString(section, u"Environmental_Chamber_IP", link.address));
    link.port = quint16(ini.readInt(section, u"Environmental_Chamber_Port", link.port));
    link.comPort = ini.readInt(section, u"COM_Port_No", link.comPort);
    return link;
}

MainLinkSettings mainLinkIn(const formats::ChamberMaster::Entry &entry, platform::SerialSettings serial)
{
    // `serial` is a copy, so a chamber's own baud rate changes no other chamber. Without one the
    // type's rate stays; parity and bits are the type's either way.
    if (entry.COM_Baud > 0)
        serial.baud = entry.COM_Baud;
    return {.usesIp = entry.Use_IP,
            .address = entry.IP_Address,
            .port = quint16(entry.Port),
            .comPort = entry.COM_Port,
            .serial = serial,
            .isComPortAddress = entry.ComAsAddr};
}

// The file shows whether a port's number is an address, also where nobody has said so yet.
void showComAsAddr(const QString &systemFolder, const formats::ChamberMaster &master, ChamberRange chambers)
{
    const QString path = systemFolder + u'\\' + formats::chamberMasterName;
    // A failed write is ignored, as the links are built from `master` and not from what is written
    // here.
    std::ignore = platform::changeIni(path, [&](platform::IniFile &ini) {
        for (int chamber = chambers.first; chamber <= chambers.last; ++chamber) {
            const QString section = formats::chamberSection(chamber);
            if (ini.hasSection(section))
                ini.writeBool(section, u"ComAsAddr", master.chambers[chamber - 1].ComAsAddr);
        }
    });
}

Result<void> readSeveralTypes(Configuration &configuration, std::optional<int> instance)
{
    const auto master = formats::readChamberMaster(configuration.systemFolder);
    if (!master)
        return failure(master.error());
    const auto runs = master->runs();
    // Instances count from 1, `runs` from 0. A missing instance is refused too, and the message
    // then says 0.
    if (!instance || *instance < 1 || *instance > int(runs.size())) {
        return failure(
            QString("This tester has chambers of several types. EVHub starts a controller for each; "
                    "there is none with the number %1.")
                .arg(instance.value_or(0)));
    }
    const auto &run = runs[*instance - 1];
    configuration.type = run.type;
    configuration.ownChambers = run.chambers;
    showComAsAddr(configuration.systemFolder, *master, run.chambers);
    return serialSettingsOf(configuration.systemFolder, run.type).map([&](const auto &serial) {
        for (int chamber = run.chambers.first; chamber <= run.chambers.last; ++chamber)
            configuration.mainLinks[chamber] = mainLinkIn(master->chambers[chamber - 1], serial);
        // The map is sorted, so this is the link of the run's lowest chamber; mainLinkOf() gives
        // it for chambers without an entry.
        configuration.mainLink = configuration.mainLinks.begin()->second;
    });
}

} // namespace

const MainLinkSettings &Configuration::mainLinkOf(int chamber) const
{
    const auto own = mainLinks.find(chamber);
    return own == mainLinks.end() ? mainLink : own->second;
}

QString Configuration::defaultAddressOf(int chamber) const
{
    const auto own = mainLinks.find(chamber);
    return own == mainLinks.end() ? OffsetIP(mainLink.address, chamber - 1) : own->second.address;
}

Result<Configuration> readConfiguration(formats::Tester tester, const formats::Installation &installation,
                                        std::optional<int> instance)
{
    const formats::ChamberKeys keys = formats::chamberKeys(tester, installation.systemFolder);
    const auto ini = platform::IniFile::load(keys.path);
    if (!ini)
        return failure(ini.error());
    Configuration configuration{.systemFolder = installation.systemFolder,
                                .dataFolder = tester == formats::Tester::NG ? installation.userFolder
                                                                            : installation.systemFolder,
                                .programFolder = installation.programFolder};
    configuration.type = ini->readInt(keys.section, keys.type, 0);
    // The type is only a mark here: readSeveralTypes() replaces it with the run's type and fills
    // the links before the lambda hands the configuration out.
    if (configuration.type == records::SeveralChamberTypes)
        return readSeveralTypes(configuration, instance).map([&] { return configuration; });

    configuration.mainLink = mainLinkIn(*ini, keys.section);
    return serialSettingsOf(configuration.systemFolder, configuration.type).map([&](const auto &serial) {
        configuration.mainLink.serial = serial;
        return configuration;
    });
}

QString NormaliseIP(const QString &text)
{
    const QStringList parts = platform::trim(text).split(u'.');
    QString address;
    for (qsizetype index = 0; index < parts.size(); ++index) {
        const auto number = platform::parseInt(parts[index]);
        // The dot is added with the part before it, so a dropped part takes its own dot along:
        // "10.x.0.5" gives "10.0.5".
        if (number && *number >= 0 && *number <= 255)
            address += QString::number(*number) + (index + 1 < parts.size() ? "." : "");
    }
    return address;
}

QString OffsetIP(const QString &base, int offset)
{
    const qsizetype lastDot = base.lastIndexOf(u'.');
    const auto last = platform::parseInt(base.sliced(lastDot + 1));
    if (!last || *last + offset > 255)
        return {};
    return platform::trim(base.first(lastDot + 1)) + QString::number(*last + offset);
}

} // namespace chamber
