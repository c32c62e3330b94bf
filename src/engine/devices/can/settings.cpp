#include "engine/devices/can/settings.h"

#include "engine/base/events/guard.h"
#include "engine/base/events/safemessage.h"
#include "engine/base/state/shared.h"
#include "platform/files/inichange.h"
#include "platform/network/socket.h"
#include "platform/texts/numbers.h"
#include "records/devices/chambermode.h"
#include "records/system.h"

namespace engine::devices {
namespace {

using platform::IniFile;

constexpr int settingsPlace = 700;

QString sectionOf(int position)
{
    return QString::asprintf("CAN_%03d", position + 1);
}

CanSettings readAndComplete(IniFile &ini, const QString &section)
{
    CanSettings settings;
    const auto take = [&](QStringView key, auto &value) { platform::settle(ini, section, key, value); };
    take(u"Type", settings.CAN_Type);
    take(u"CAN_Spec", settings.CAN_Spec);
    if (settings.CAN_Type == CanSettings::Udp)
        take(u"Int_Baud_Rate", settings.Int_Baud_Rate);
    take(u"CAN_Baud_Rate_K", settings.CAN_Baud_Rate_K);
    take(u"IP", settings.IP);
    return settings;
}

void switchToChambers(IniFile &ini)
{
    ini.writeInt(u"System_Settings", u"Environmental_Chamber", records::CanChamberPerChannel);
    ini.writeInt(u"CAN", u"Channels", 0);
    for (int position = 0; position < base::settings().CAN_Channels; ++position)
        ini.writeInt(sectionOf(position), u"Type", 0);
    base::settings().Environmental_Chamber = records::CanChamberPerChannel;
    base::settings().CAN_Channels = 0;
    base::ShowSafeMessage(
        "CAN Type 4 detected. Please restart TvkTest32.exe for new settings to take effect.");
}

} // namespace

quint32 CanSettings::address() const
{
    return platform::parseAddress(NormalizeIPText(IP)).value_or(0);
}

char CanSettings::bitRateDigit() const
{
    constexpr std::array rates = {10, 20, 50, 100, 125, 250, 500, 800, 1000};
    const auto rate = std::ranges::find(rates, CAN_Baud_Rate_K);
    return rate == rates.end() ? CanSettings().bitRateDigit() : char('0' + (rate - rates.begin()));
}

Result<std::vector<CanSettings>> LoadCANPositions()
{
    const QString path = base::systemFile(u"System.ini");
    return IniFile::load(path).map([&](IniFile ini) {
        const QByteArray before = ini.toBytes();
        if (ini.readInt(sectionOf(0), u"Type", 0) == CanSettings::Chambers)
            switchToChambers(ini);
        std::vector<CanSettings> positions;
        for (int position = 0; position < base::settings().CAN_Channels; ++position)
            positions.push_back(readAndComplete(ini, sectionOf(position)));
        if (ini.toBytes() != before)
            base::guarded(settingsPlace, [&] { return ini.save(path); });
        return positions;
    });
}

QString NormalizeIPText(const QString &text)
{
    QStringList parts;
    for (const QString &part : text.split(u'.')) {
        if (const auto number = platform::parseInt(part); number && std::in_range<quint8>(*number))
            parts << QString::number(*number);
    }
    return parts.join(u'.');
}

} // namespace engine::devices
