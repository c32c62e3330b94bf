#include "utilities/notify/core/settings.h"

#include "formats/rootconfig.h"
#include "platform/files/inichange.h"
#include "records/sysevent.h"
#include "utilities/notify/core/secrets.h"

namespace notify {
namespace {

using platform::IniFile;

constexpr QStringView section = u"TvkNotify";

QString iniPath(const Settings &settings)
{
    return settings.SystemPath + "\\System.ini";
}

QString numbered(const char *name, int number)
{
    return name + QString("%1").arg(number, 3, 10, QChar('0'));
}

void writeEvents(IniFile &ini, std::span<const EventKind> events)
{
    int number = 0;
    for (const EventKind &event : events) {
        const QString key = numbered("Event", number++);
        if (!isAlwaysReported(event))
            ini.writeString(section, key, QString("%1_%2").arg(event.SysEventType).arg(event.SysEventID));
    }
}

std::optional<EventKind> eventOf(const QString &text)
{
    bool hasType = false, hasId = false;
    const EventKind event{text.section('_', 0, 0).trimmed().toInt(&hasType),
                          text.section('_', 1, 1).trimmed().toInt(&hasId)};
    return hasType && hasId ? std::optional(event) : std::nullopt;
}

void readLists(const IniFile &ini, Settings &settings, QStringList &remarks)
{
    for (const QString &key : ini.keys(section)) {
        const QString value = ini.readString(section, key).trimmed();
        if (key.startsWith("Address", Qt::CaseInsensitive) && !value.isEmpty())
            settings.EmailAdresses.append(value);
        if (!key.startsWith("Event", Qt::CaseInsensitive))
            continue;
        if (const auto event = eventOf(value))
            settings.Events.push_back(*event);
        else
            remarks.append(
                QString("System.ini: %1=%2 is not an event type and ID such as 0_63. Choose the events "
                        "again in the setup.")
                    .arg(key, value));
    }
}

// One that stands there in the clear is protected at once.
QString readSecret(IniFile &ini, const QString &key, QStringList &remarks)
{
    const QString stored = ini.readString(section, key);
    const Result<QString> secret = revealSecret(stored);
    if (!secret) {
        remarks.append(QString("The stored %1 can't be read: %2. Enter it again in the setup.")
                           .arg(key, secret.error()));
        return {};
    }
    if (!stored.isEmpty() && !isProtected(stored)) {
        if (const Result<QString> protectedText = protectSecret(stored))
            ini.writeString(section, key, *protectedText);
        else
            remarks.append(protectedText.error());
    }
    return *secret;
}

bool hasOwnKeys(const IniFile &ini)
{
    return std::ranges::any_of(ini.keys(section), [](const QString &key) {
        return key.compare(u"USE_TvkNotify", Qt::CaseInsensitive) != 0; // the tester's
    });
}

void read(IniFile &ini, Settings &settings, QStringList &remarks)
{
    if (!hasOwnKeys(ini))
        writeEvents(ini, defaultEvents());
    const auto text = [&](QStringView key) { return ini.readString(section, key); };
    settings.SMTPHost = text(u"SMTPHost");
    settings.SMTPPort = ini.readInt(section, u"SMTPPort", settings.SMTPPort);
    settings.FromAddress = text(u"FromAddress");
    settings.SMTPUserName = text(u"SMTPUserName");
    settings.SMTPPassword = readSecret(ini, "SMTPPassword", remarks);
    settings.UseSSL = ini.readBool(section, u"UseSSL", false);
    settings.RabbitMQ = {ini.readBool(section, u"RabbitMQEnabled", false),
                         text(u"HostAddress"),
                         text(u"Login"),
                         readSecret(ini, "Passcode", remarks),
                         text(u"VirtualHost"),
                         text(u"Exchange")};
    readLists(ini, settings, remarks);
}

} // namespace

std::span<const EventKind> defaultEvents()
{
    static constexpr EventKind events[] = {
        {0, 63},  {0, 64},  {0, 65},  {0, 66},  {0, 68},  {0, 69},  {0, 73},  {0, 74},  {0, 75},  {0, 100},
        {1, 200}, {1, 201}, {1, 202}, {1, 206}, {1, 390}, {1, 446}, {1, 447}, {1, 448}, {1, 449}, {1, 450}};
    return events;
}

bool isAlwaysReported(const EventKind &event)
{
    return (event.SysEventType == 0 && records::isStandstill(event.SysEventID))
           || event.SysEventType == records::procedureEvents;
}

Result<Settings> LoadSettings(QStringList &remarks)
{
    return formats::readIncompleteRootConfig().and_then(
        [&](const formats::RootConfig &root) -> Result<Settings> {
            Settings settings{.SystemID = root.systemName, .SystemPath = root.systemFolder()};
            bool isRead = false;
            const Result<void> stored = platform::changeIni(iniPath(settings), [&](IniFile &ini) {
                read(ini, settings, remarks);
                isRead = true;
            });
            if (!isRead)
                return failure(stored.error());
            if (!stored) // a full disk, for one, is to be reported and not to keep anybody from it
                remarks.append(stored.error());
            return settings;
        });
}

Result<bool> SaveSettings(const Settings &settings)
{
    const Result<QString> password = protectSecret(settings.SMTPPassword);
    const Result<QString> passcode = protectSecret(settings.RabbitMQ.Passcode);
    if (!password || !passcode)
        return failure((password ? passcode : password).error());
    bool isNew = false;
    const Result<void> stored = platform::changeIni(iniPath(settings), [&](IniFile &ini) {
        isNew = !ini.readBool(section, u"USE_TvkNotify", false);
        const auto write = [&](QStringView key, const QString &value) {
            ini.writeString(section, key, value);
        };
        ini.removeSection(section);
        write(u"USE_TvkNotify", "1");
        write(u"SMTPHost", settings.SMTPHost);
        ini.writeInt(section, u"SMTPPort", settings.SMTPPort);
        write(u"FromAddress", settings.FromAddress);
        write(u"SMTPUserName", settings.SMTPUserName);
        write(u"SMTPPassword", *password);
        ini.writeBool(section, u"UseSSL", settings.UseSSL);
        ini.writeBool(section, u"RabbitMQEnabled", settings.RabbitMQ.Enabled);
        write(u"HostAddress", settings.RabbitMQ.HostAddress);
        write(u"Login", settings.RabbitMQ.Login);
        write(u"Passcode", *passcode);
        write(u"VirtualHost", settings.RabbitMQ.VirtualHost);
        write(u"Exchange", settings.RabbitMQ.Exchange);
        int number = 0;
        for (const QString &address : settings.EmailAdresses)
            write(numbered("Address", number++), address);
        writeEvents(ini, settings.Events);
    });
    return stored.map([&] { return isNew; });
}

} // namespace notify
