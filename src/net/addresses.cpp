#include "net/addresses.h"

#include "platform/network/hosts.h"
#include "platform/texts/text.h"

namespace net {
namespace {

Q_LOGGING_CATEGORY(lcPing, "trevik.net.ping")

constexpr std::chrono::milliseconds pingTimeOut(10);

constexpr std::pair<int, const char *> errorTexts[] = {
    {0, "No Error"},
    {10004, "Interrupted system call"},
    {10009, "Bad file number"},
    {10013, "Permission denied"},
    {10014, "Bad address"},
    {10022, "Invalid argument"},
    {10024, "Too many open files"},
    {10035, "Operation would block"},
    {10036, "Operation now in progress"},
    {10037, "Operation already in progress"},
    {10038, "Socket operation on non-socket"},
    {10039, "Destination address required"},
    {10040, "Message too long"},
    {10041, "Protocol wrong type for socket"},
    {10042, "Protocol not available"},
    {10043, "Protocol not supported"},
    {10044, "Socket type not supported"},
    {10045, "Operation not supported on socket"},
    {10046, "Protocol family not supported"},
    {10047, "Address family not supported by protocol family"},
    {10048, "Address already in use"},
    {10049, "Address not available"},
    {10050, "Network is down"},
    {10051, "Network is unreachable"},
    {10052, "Network dropped connection on reset"},
    {10053, "Connection aborted"},
    {10054, "Connection reset by peer"},
    {10055, "No buffer space available"},
    {10056, "Socket is already connected"},
    {10057, "Socket is not connected"},
    {10058, "Can't send after socket shutdown"},
    {10059, "Too many references: can't splice"},
    {10060, "Connection timed out"},
    {10061, "Connection refused"},
    {10062, "Too many levels of symbolic links"},
    {10063, "File name too long"},
    {10064, "Host is down"},
    {10065, "No route to host"},
    {10066, "Directory not empty"},
    {10067, "Too many processes"},
    {10068, "Too many users"},
    {10069, "Disc quota exceeded"},
    {10070, "Stale NFS file handle"},
    {10071, "Too many levels of remote in path"},
    {10091, "Network sub-system is unusable"},
    {10092, "WinSock DLL cannot support this application"},
    {10093, "WinSock not initialized"},
    {11001, "Host not found"},
    {11002, "Non-authoritative host not found"},
    {11003, "Non-recoverable error"},
    {11004, ""},
};

quint16 low16Bits(QStringView digits)
{
    quint16 value = 0;
    for (const QChar digit : digits)
        value = quint16(value * 10 + digit.digitValue());
    return value;
}

bool IsNumber(QStringView text)
{
    return !text.isEmpty() && std::ranges::all_of(text, [](QChar c) { return c >= u'0' && c <= u'9'; });
}

} // namespace

QString socketErrorText(int number)
{
    const auto found = std::ranges::find(errorTexts, number, &std::pair<int, const char *>::first);
    return found == std::end(errorTexts) ? "Not a WinSock error" : found->second;
}

QString socketErrorText(platform::SocketError error)
{
    return socketErrorText(error.number());
}

Result<void> NamedEndpoint::setAddress(const QString &dottedOrHostName)
{
    const QString text = platform::trim(dottedOrHostName);
    if (text.isEmpty())
        return {};
    const auto resolved = platform::resolveHost(text);
    if (!resolved)
        return failure("Invalid address: " + text);
    endpoint.address = *resolved;
    address = platform::parseAddress(text) ? text : platform::addressText(*resolved);
    return {};
}

Result<void> NamedEndpoint::setPort(const QString &digitsOrServiceName)
{
    const QString text = platform::trim(digitsOrServiceName);
    if (text.isEmpty())
        return {};
    const auto number = IsNumber(text) ? low16Bits(text) : platform::resolveService(text);
    if (!number)
        return failure("Invalid port: " + text);
    endpoint.port = *number;
    port = IsNumber(text) ? text : QString::number(*number);
    return {};
}

quint32 ResolveHostAddress(const QString &name)
{
    return platform::resolveHost(name).value_or(0);
}

bool PingHost(const QString &name)
{
    const quint32 address = ResolveHostAddress(name);
    if (address == 0)
        return false;
    const auto answered = platform::echo(address, pingTimeOut);
    // Links ping every few seconds; to them a missing right looks like a device that is switched off.
    if (static std::atomic_flag told; !answered && !told.test_and_set())
        qCWarning(lcPing).noquote() << answered.error();
    return answered.value_or(false);
}

} // namespace net
