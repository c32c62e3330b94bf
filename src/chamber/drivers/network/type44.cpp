/*
 * Reads and sets the temperature and humidity loops of a controller board over HTTP. read fetches
 * the whole JSON text and works through it from front to back: dropThrough cuts off what lies
 * before a name, and valueIn takes the next number. As the text only gets shorter, the temperature
 * must stand before the humidity. set posts each wanted value to its loop through setLoop, 0 for
 * temperature and 1 for humidity.
 */
#include "chamber/core/links/httplink.h"
#include "chamber/drivers/stationdriver.h"
#include "platform/texts/numbers.h"

// Controller boards that publish their loops as JSON. Values are found by the names before them, since the
// boards' texts differ.
namespace chamber {
namespace {

const QString path = "/api/controller.json";

// Drops the text up to and with `name`, if it is there.
bool dropThrough(QString &text, const QString &name)
{
    const qsizetype at = text.indexOf(name);
    if (at >= 0)
        text.remove(0, at + name.size());
    return at >= 0;
}

// Takes the number after the next "value": and leaves the text standing at that number. From
// {"value":23.5},... it cuts 23.5 at the closing brace. Without an end sign the whole rest is
// tried as a number, so the failure quotes at most 40 characters.
Result<float> valueIn(QString &text)
{
    dropThrough(text, "\"value\":");
    const auto isEnd = [](QChar sign) { return sign == u',' || sign == u'}' || sign == u']'; };
    const QString value(text.constData(), std::ranges::find_if(text, isEnd) - text.begin());
    const auto number = platform::parseFloat(value);
    return number ? Result<float>(float(*number))
                  : failure(QString("The board gives \"%1\" in place of a number.").arg(value.left(40)));
}

class Type44 final : public StationDriver
{
public:
    explicit Type44(const Setup &setup);

    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;

private:
    HttpLink linkOf(int chamber) const
    {
        return HttpLink(wireOf(chamber), {{"Content-Encoding", "application/json"}});
    }
    Result<void> setLoop(int chamber, int loop, float value, const QString &quantity);
};

Type44::Type44(const Setup &setup)
    : StationDriver(setup, {.takesOpenValues = true, .rereadsSettings = true}, {})
{
    for (const int chamber : chambers())
        readStation(setup.settings, chamber);
}

Result<Reading> Type44::read(int chamber)
{
    const auto content = linkOf(chamber).get(QUrl("http://" + addressOf(chamber) + path));
    if (!content)
        return failure(content.error());
    QString text = QString::fromUtf8(*content);
    // Logged whole here, because the searches below cut the text down.
    AddCommStatus(text);
    if (!dropThrough(text, "\"primary_input\""))
        return failure("The board tells no primary input.");

    // A name that isn't found leaves the text untouched, so the second one can still be tried.
    const bool isNamed = dropThrough(text, "\"Temperature\",") || dropThrough(text, "\"Temp Sensor\",");
    // A board with other names for its input is accepted if an input with id 0 and a value follow;
    // valueIn then takes the first value after "primary_input".
    if (!isNamed && !(text.contains("\"id\":0,") && text.contains("\"value\":")))
        return failure("The board tells no temperature.");
    const auto celsius = valueIn(text);
    if (!celsius)
        return failure(celsius.error());
    Reading reading{.celsius = *celsius};
    // The second pattern has no closing quote, so it also finds longer or shorter names that begin
    // with Hum. A board without humidity still gives a reading, but a humidity that is no number
    // fails the whole of it.
    if (dropThrough(text, "\"Humidity\",") || dropThrough(text, "\"Hum")) {
        const auto humidity = valueIn(text);
        if (!humidity)
            return failure(humidity.error());
        reading.humidity = *humidity;
    }
    AddCommStatus("Temperature = " + platform::formatGeneral(*celsius, 7));
    AddCommStatus("Humidity = " + (reading.humidity ? platform::formatGeneral(*reading.humidity, 7) : "N/A"));
    return reading;
}

Result<void> Type44::setLoop(int chamber, int loop, float value, const QString &quantity)
{
    // For loop 0 and 23.5 degrees the query is type=loop&id=0 and the content
    // {"type":"loop","id":0,"primary_setpoint":23.50}.
    const QUrl url(QString("http://%1%2?type=loop&id=%3").arg(addressOf(chamber), path).arg(loop));
    const QString content = QString(R"({"type":"loop","id":%1,"primary_setpoint":%2})")
                                .arg(loop)
                                .arg(platform::formatFixed(value, 2));
    const auto answer = linkOf(chamber).post(url, "application/json", content.toLatin1());
    if (!answer)
        return failure(QString("Exception setting %1: %2").arg(quantity, answer.error()));
    return {};
}

Result<void> Type44::set(int chamber, const SetPoint &wanted)
{
    // Starts as success, so a set point with neither value succeeds without a request.
    Result<void> outcome;
    if (wanted.celsius)
        outcome = setLoop(chamber, 0, *wanted.celsius, "temperature");
    if (!wanted.humidity)
        return outcome;
    // Humidity is sent even if the temperature has failed. When both fail, the failure of the
    // temperature is the one returned.
    const auto humidity = setLoop(chamber, 1, *wanted.humidity, "humidity");
    return outcome ? humidity : outcome;
}

} // namespace

std::unique_ptr<Driver> makeType44(const Setup &setup)
{
    return std::make_unique<Type44>(setup);
}

} // namespace chamber
