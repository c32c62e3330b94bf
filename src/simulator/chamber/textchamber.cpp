/*
 * Imitates the text protocols of several climate chambers on one simulated climate. A table gives
 * each type number its line end, its answering function and whether it runs from the beginning.
 * The constructor hands the first two to the base class, which cuts the incoming bytes into
 * requests and calls the function for each. The functions read the climate or change it and return
 * the complete reply with its own line end, since the base class adds none.
 */
#include "simulator/chamber/textchamber.h"

namespace simulator {
namespace {

constexpr double zeroCelsius = 273.15;

QByteArray number(double value, int decimals = 1)
{
    // Fixed notation with a point: 23.456 gives "23.5", or "23.46" with two decimals.
    return QByteArray::number(value, 'f', decimals);
}

void setCelsius(Climate &climate, double celsius)
{
    // The climate takes both quantities at once, so the other one is passed back as it stands.
    climate.set({celsius, climate.wanted().humidity});
}

void setHumidity(Climate &climate, double humidity)
{
    climate.set({climate.wanted().celsius, humidity});
}

// Capital letters ask and small ones set: "a0 25.5" asks for 25.5 °C. What is no question is
// answered with "done".
QByteArray answerAsItc(TextUnit &unit, const QByteArray &request)
{
    const Climate::Air air = unit.climate.now();
    if (request == "A0")
        return "A0 " + number(air.celsius, 2) + " C";
    if (request == "A1")
        return "A1 " + number(air.humidity) + " %RH";
    if (request.startsWith("a0 "))
        setCelsius(unit.climate, request.sliced(3).toDouble());
    else if (request.startsWith("a1 "))
        setHumidity(unit.climate, request.sliced(3).toDouble());
    return "done";
}

QByteArray answerAsThermotron(TextUnit &unit, const QByteArray &request)
{
    const Climate::Air air = unit.climate.now(), wanted = unit.climate.wanted();
    // Takes the number behind the first comma, 40 in "SETP1,40". It is evaluated only where a set
    // point is really taken.
    const auto value = [&] { return request.sliced(request.indexOf(',') + 1).toDouble(); };
    if (request == "PVAR1?")
        return number(air.celsius, 2) + '\r';
    if (request == "PVAR2?")
        return number(air.humidity) + '\r';
    if (request == "SETP1?")
        return number(wanted.celsius) + '\r';
    if (request == "SETP2?")
        return number(wanted.humidity) + '\r';
    // These two come before the test for running, or a running chamber could not be stopped. To
    // change a set point, a client sends STOP, the set point and then RUNM.
    if (request == "STOP" || request == "RUNM")
        unit.climate.setRunning(request == "RUNM");
    else if (unit.climate.isRunning())
        return "2\r"; // it takes no set point now
    else if (request.startsWith("SETP1,"))
        setCelsius(unit.climate, value());
    else
        setHumidity(unit.climate, value());
    return "0\r";
}

QByteArray answerAsEspec(TextUnit &unit, QByteArray request)
{
    // Zero bytes are dropped first, as the comparisons below need the bare text.
    request.replace('\0', "");
    // The leading "1," is optional: "1,TEMP?" and "TEMP?" are the same question.
    const QByteArray command = request.startsWith("1,") ? request.sliced(2) : request;
    const Climate::Air air = unit.climate.now(), wanted = unit.climate.wanted();
    // The measured value comes first, then the set point. The last two numbers are fixed and do
    // not follow the climate, as with the humidity below.
    if (command == "TEMP?")
        return number(air.celsius) + ',' + number(wanted.celsius) + ",120.0,-40.0\r\n";
    if (command == "HUMI?")
        return number(air.humidity, 0) + ',' + number(wanted.humidity, 0) + ",98,20\r\n";
    if (command == "MODE?")
        return unit.climate.isRunning() ? "CONSTANT\r\n" : "STANDBY\r\n";
    // "MODE,CONSTANT" starts it, and any other mode stops it. The set points below start behind
    // the S, so "TEMP,S25.0" gives 25.
    if (command.startsWith("MODE,"))
        unit.climate.setRunning(command.endsWith("CONSTANT"));
    else if (command.startsWith("TEMP,S"))
        setCelsius(unit.climate, command.sliced(6).toDouble());
    else if (command.startsWith("HUMI,S"))
        setHumidity(unit.climate, command.sliced(6).toDouble());
    else
        return "NA:CMD ERR\r\n";
    // The echo repeats the request with its "1," if it had one, but without the zero bytes.
    return "OK:" + request + "\r\n";
}

QByteArray answerAsLauda(TextUnit &unit, QByteArray request)
{
    request.replace('\0', "");
    if (request == "IN_PV_00")
        return number(unit.climate.now().celsius, 2) + "\r\n";
    // Both words share one branch and differ only in the state they set. In "OUT_SP_00_25.5" the
    // ten signs before the number are cut off.
    if (request == "START" || request == "STOP")
        unit.climate.setRunning(request == "START");
    else if (request.startsWith("OUT_SP_00_"))
        setCelsius(unit.climate, request.sliced(10).toDouble());
    else
        return "ERR_3\r\n";
    return "OK\r\n";
}

QByteArray answerAsBinder(TextUnit &unit, QByteArray request)
{
    request.replace('\0', "");
    // Temperatures travel in kelvins here: 25 °C is sent as "298.15". The reply has two lines.
    if (request == "CANIDGetValue:11400080")
        return "0\r\nGetValue:11400080:" + number(unit.climate.now().celsius + zeroCelsius, 2) + "\r\n";
    if (!request.startsWith("CANIDWriteValue:114000C0:"))
        return "Err 1\r\n";
    // The number stands behind the last colon, and the test above makes sure that there is one.
    // 298.15 sets 25 °C.
    setCelsius(unit.climate, request.sliced(request.lastIndexOf(':') + 1).toDouble() - zeroCelsius);
    return "WriteValue:114000C0\r\n";
}

QByteArray answerAsWeiss(TextUnit &unit, const QByteArray &request)
{
    const char separator = char(0xB6);
    // A split yields at least one field, so the first can be read even from an empty request.
    const QByteArrayList fields = request.split(separator);
    const Climate::Air air = unit.climate.now();
    // Replies with a value begin with "1" and the separator. Those without one are just "1", or
    // "-5" for an unknown command.
    const auto value = [&](const QByteArray &text) { return QByteArray("1") + separator + text + "\r\n"; };
    // The last field chooses the quantity: "1" is the temperature, anything else the humidity.
    if (fields[0] == "11004")
        return value(number(fields.last() == "1" ? air.celsius : air.humidity));
    if (fields[0] == "10012")
        return value(unit.climate.isRunning() ? "3" : "1");
    if (fields[0] == "14001")
        unit.climate.setRunning(fields.last() == "1");
    else if (fields[0] == "11001" && fields[2] == "1")
        setCelsius(unit.climate, fields.last().toDouble());
    else if (fields[0] == "11001")
        setHumidity(unit.climate, fields.last().toDouble());
    else
        return "-5\r\n";
    return "1\r\n";
}

// It says nothing to a set point.
QByteArray answerAsVoetsch(TextUnit &unit, const QByteArray &request)
{
    // Gives a sign or zero and five digits and signs: 23.5 becomes "0023.5" and -5 becomes
    // "-005.0". The number is made from the absolute value, or the minus would land behind the
    // padding.
    const auto field = [](double value) {
        return QByteArray(value < 0 ? "-" : "0") + number(std::abs(value)).rightJustified(5, '0');
    };
    const Climate::Air air = unit.climate.now(), wanted = unit.climate.wanted();
    const QByteArrayList fields = request.split(' ');
    // Only the end is compared, so signs before the "$" do no harm. Set points stand before
    // measured values in the reply.
    if (request.endsWith("$01I")) {
        return field(wanted.celsius) + ' ' + field(air.celsius) + ' ' + field(wanted.humidity) + ' '
               + field(air.humidity) + " 0100000000000000\r";
    }
    // A missing second field reads as an empty text and so sets 0 °C.
    if (fields[0].endsWith("$01E"))
        setCelsius(unit.climate, fields.value(1).toDouble());
    return {};
}

// The same, but its second digital output switches it on.
QByteArray answerAsNewVoetsch(TextUnit &unit, const QByteArray &request)
{
    // The last field has to begin with "01" for the chamber to run; with another beginning it
    // stops. The same request then goes on to set the temperature, so each one carries both.
    if (request.contains("$01E"))
        unit.climate.setRunning(request.sliced(request.lastIndexOf(' ')).startsWith(" 01"));
    return answerAsVoetsch(unit, request);
}

// Type 63.
QByteArray answerAsTextController(TextUnit &unit, const QByteArray &request)
{
    const Climate::Air air = unit.climate.now();
    if (request == "? ON")
        return unit.climate.isRunning() ? "1\r\n" : "0\r\n";
    // The last sign picks the quantity, 1 for temperature and 2 for humidity.
    if (request == "? C1" || request == "? C2")
        return number(request.endsWith('1') ? air.celsius : air.humidity) + "\r\n";
    // This reply is fixed, whatever the climate does.
    if (request == "? ALM")
        return "3,1,16\r\n";
    if (request == "= ON" || request == "= OFF")
        unit.climate.setRunning(request == "= ON");
    else if (request.startsWith("= SP1 "))
        setCelsius(unit.climate, request.sliced(6).toDouble());
    else if (request.startsWith("= SP2 "))
        setHumidity(unit.climate, request.sliced(6).toDouble());
    else
        return "ERR\r\n";
    return "OK\r\n";
}

// What tells one type from another. Types may share a function, as 45 and 60 do.
struct Dialect {
    int type;
    QByteArray end;
    TextUnit::Reply reply;
    bool runs = true; // from the beginning
};

// The type has to be one of those in the table, because the result of the search is dereferenced
// without a test. The table is built once and lives on, so the reference stays valid.
const Dialect &dialectOf(int type)
{
    static const std::vector<Dialect> dialects{
        {23, "\r", answerAsVoetsch},           {24, "", answerAsItc},
        {28, "\r", answerAsThermotron},        {45, "\r\n", answerAsEspec, false},
        {46, "\r", answerAsNewVoetsch, false}, {47, "\r\n", answerAsLauda, false},
        {54, "\r\n", answerAsBinder},          {60, "\r\n", answerAsEspec, false},
        {61, "\r\n", answerAsWeiss, false},    {63, "\r", answerAsTextController, false},
    };
    return *std::ranges::find(dialects, type, &Dialect::type);
}

} // namespace

TextChamber::TextChamber(int type) : TextUnit(dialectOf(type).end, dialectOf(type).reply)
{
    // Set here because the base class knows nothing of the types.
    climate.setRunning(dialectOf(type).runs);
}

} // namespace simulator
