#include "engine/devices/refresh/settings.h"

#include "platform/files/file.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/dataheader.h"

namespace engine::devices::refresh {
namespace {

using platform::File;
using records::RefreshSettingsPlace;

constexpr quint8 invalidValue = 255;
constexpr quint8 byteTrue = 0xFF;

std::optional<QByteArray> ParseHexBytes(const QString &text)
{
    QByteArray digits = platform::trim(text).toUpper().remove(u'-').remove(u' ').remove("0X").toLatin1();
    if (digits.size() % 2 != 0)
        digits.prepend('0');
    const QByteArray bytes = QByteArray::fromHex(digits);
    return bytes.toHex().toUpper() == digits ? std::optional(bytes) : std::nullopt;
}

TSMBDetail detailOf(const QString &addresses, const QString &value)
{
    const qint32 address = platform::parseInt(addresses).value_or(0);
    TSMBDetail detail{.DevAddr = quint8(address >> 8), .RegAddr = quint8(address), .ValueSize = invalidValue};
    if (const auto bytes = ParseHexBytes(value); bytes && bytes->size() <= std::ssize(detail.Value)) {
        detail.ValueSize = quint8(bytes->size());
        std::ranges::copy(*bytes, detail.Value.begin());
    }
    return detail;
}

// Of length 0 where the file has none, or its header points outside.
Result<RefreshSettingsPlace> sectionOf(const File &file)
{
    return file.size().and_then([&](qint64 size) {
        return file.recordAt<RefreshSettingsPlace>(offsetof(records::HeaderType, Spare))
            .map([&](RefreshSettingsPlace place) {
                place.length = std::clamp<qint32>(+place.length, 0, sizeof(TRefreshSettings));
                const bool isInside = place.offset >= qint64(sizeof(records::HeaderType))
                                      && place.offset <= size - place.length;
                return isInside ? place : RefreshSettingsPlace{};
            });
    });
}

} // namespace

TRefreshSettings settingsOf(const neighbours::SmbRefreshRequest &request)
{
    TRefreshSettings settings{.Active = request.Activate ? byteTrue : quint8(0),
                              .StepTime = request.StepTime,
                              .ReportTime = request.ReportTime,
                              .Init = detailOf(request.InitAddr, request.InitValue),
                              .Periodic = detailOf(request.PeriodicAddr, request.PeriodicValue),
                              .Period = quint32(request.Period),
                              .FirstSend = quint32(request.FirstSend)};
    settings.Init.I2COption = request.InitI2COption;
    settings.InitValidate = settings.Init;
    if (request.ValidateStr.section(u'/', 0, 0) == u"TRUE")
        settings.InitValidate.IgnoreLastByte = request.ValidateStr.section(u'/', 1) == u"TRUE";
    else
        settings.InitValidate.ValueSize = 0;
    settings.PeriodicValidate = settings.Periodic;
    settings.PeriodicValidate.ValueSize = 0;
    settings.Periodic.I2COption = request.PeriodicI2COption;
    return settings;
}

Result<bool> readSettings(const QString &dataFile, TRefreshSettings &settings)
{
    return File::open(dataFile, File::Mode::Read).and_then([&](const File &file) {
        return sectionOf(file).and_then([&](RefreshSettingsPlace place) {
            return file.readAt(place.offset, platform::writableBytesOf(settings).first(place.length))
                .map([](qint64 bytes) { return bytes > 0; });
        });
    });
}

Result<void> writeSettings(const QString &dataFile, const TRefreshSettings &settings)
{
    return File::open(dataFile, File::Mode::Update).and_then([&](File file) {
        return sectionOf(file).and_then([&](RefreshSettingsPlace place) {
            return file.writeAt(place.offset, platform::bytesOf(settings).first(place.length));
        });
    });
}

} // namespace engine::devices::refresh
