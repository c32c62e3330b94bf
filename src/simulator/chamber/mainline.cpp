/*
 * Simulates several chambers of one type on a shared line. `MainLine` gives all bytes to each
 * chamber, which decides itself whether a request is its own, and joins the replies. `makeChamber`
 * picks the protocol by type. Types in `maps` become register chambers, which refresh their
 * registers from the climate before a read and carry a write over to it. The others become text
 * units, which look for their address in the request and pass the rest to the answer function of
 * their `Language`.
 */
#include "simulator/chamber/mainline.h"

#include "simulator/chamber/modbusunit.h"
#include "simulator/chamber/textunit.h"

#include <QList>

#include <cmath>
#include <numeric>

namespace simulator {
namespace {

// Register 0 is none, except for the reading of type 39.
struct Point {
    quint16 set;
    double setScale; // 0: a float
    quint16 read;
    double readScale;
};
struct Map {
    int type;
    // The Modbus unit of chamber 1; the others count on from it.
    int unitOfFirst;
    Point celsius, humidity;
    quint16 state; // reads 1 while it runs
    // Whether a write to `state` starts and stops the chamber; otherwise that register just
    // reports.
    bool isSwitchedByState;
    quint16 startCoil, stopCoil;
};

constexpr quint16 noCoil = 0xFFFF;
constexpr Map maps[] = {
    {22, 1, {2160, 0, 360, 0}, {}, 0, false, noCoil, noCoil},
    {29, 1, {60, 10, 61, 10}, {72, 10, 73, 10}, 22, true, noCoil, noCoil},
    {37, 1, {36, 10, 35, 10}, {41, 10, 40, 10}, 0, false, noCoil, noCoil},
    {39, 0, {38, 10, 0, 100}, {39, 100, 3, 10}, 23, false, 0, noCoil},
    {48, 1, {2, 100, 0, 100}, {12, 100, 10, 100}, 30, true, noCoil, noCoil},
    {56, 1, {2160, 0, 360, 0}, {}, 0, false, noCoil, noCoil},
    {59, 1, {8100, 10, 7991, 10}, {}, 7990, false, 8000, 8001},
};

class RegisterChamber final : public ModbusUnit
{
public:
    RegisterChamber(const Map &map, int number) : ModbusUnit(Framing::Rtu), m_map(map)
    {
        // Chamber 3 of type 39 is unit 3 - 1 + 0 = 2, of the other types unit 3.
        ownUnit = number - 1 + map.unitOfFirst;
        // Types without a state register have no way to be started here, so they run at once.
        climate.setRunning(map.state == 0);
        climate.set(Climate::Air());
        // Lets a master read back a sensible set value before it has written one.
        put(map.celsius.set, map.celsius.setScale, climate.wanted().celsius);
        onRead = [this](quint16) { show(); };
        onWrite = [this](quint16 address) { obey(address); };
        onCoil = [this](quint16 address) {
            if (address == m_map.startCoil || address == m_map.stopCoil)
                climate.setRunning(address == m_map.startCoil);
        };
    }

private:
    void put(quint16 address, double scale, double value)
    {
        // Scaled values are stored in two's complement: -10 °C at scale 10 becomes -100, kept as
        // 65436. `take` reads it back through qint16, without which it would be 6543.6 °C.
        if (scale == 0)
            setFloat(address, float(value));
        else
            registers[address] = quint16(std::lround(value * scale));
    }
    double take(quint16 address, double scale)
    {
        return scale == 0 ? floatAt(address) : qint16(registers[address]) / scale;
    }
    void show()
    {
        // Needs no test for register 0, since types 39 and 48 do have their temperature there.
        put(m_map.celsius.read, m_map.celsius.readScale, climate.now().celsius);
        if (m_map.humidity.read != 0)
            put(m_map.humidity.read, m_map.humidity.readScale, climate.now().humidity);
        if (m_map.state != 0)
            registers[m_map.state] = climate.isRunning();
    }
    void obey(quint16 address)
    {
        constexpr quint16 confirmation = 'O' << 8 | 'K';
        // Starts from what is wanted now, so that a write of one value leaves the other as it was.
        Climate::Air wanted = climate.wanted();
        if (address == m_map.celsius.set)
            wanted.celsius = take(address, m_map.celsius.setScale);
        else if (m_map.humidity.set != 0 && address == m_map.humidity.set)
            wanted.humidity = take(address, m_map.humidity.setScale);
        else if (m_map.isSwitchedByState && address == m_map.state)
            climate.setRunning(registers[address] & 1);
        climate.set(wanted);
        // Must come after the value was taken from the register. A write of one register is
        // answered with the register's content, so the master gets this word back instead of its
        // value.
        if (m_map.type == 48)
            registers[address] = confirmation;
    }

    const Map &m_map;
};

QByteArray hex(quint32 value, int digits)
{
    // Keeps the last digits, which cuts a negative value to its word: -1 °C at scale 100 is
    // FFFFFF9C and becomes FF9C.
    return QByteArray::number(value, 16).toUpper().rightJustified(digits, '0').right(digits);
}

QByteArray steps(double value, double scale)
{
    return hex(quint32(std::lround(value * scale)), 4);
}

double valueOf(const QByteArray &digits, double scale)
{
    // The reverse of `steps`: FF9C is 65436, as qint16 -100, and at scale 100 gives -1.
    return qint16(digits.toUShort(nullptr, 16)) / scale;
}

QByteArray checked(const QByteArray &text) // by the exclusive or of its bytes
{
    // For "AB" this is 0x41 ^ 0x42 = 0x03, so the result is "AB03".
    quint8 check = 0;
    for (const char byte : text)
        check ^= quint8(byte);
    return text + hex(check, 2);
}

QByteArray numbered(int number, int digits)
{
    // Pads but never cuts: 12 with one digit stays "12".
    return QByteArray::number(number).rightJustified(digits, '0');
}

// Changes what is given and keeps the wanted value of what is not, as the climate takes both at
// once.
void set(Climate &climate, std::optional<double> celsius, std::optional<double> humidity)
{
    const Climate::Air wanted = climate.wanted();
    climate.set(
        {.celsius = celsius.value_or(wanted.celsius), .humidity = humidity.value_or(wanted.humidity)});
}

// Each takes a request from behind the chamber's address, and gives the whole reply.

QByteArray answer27(Climate &climate, const QByteArray &, const QByteArray &request)
{
    if (request == "MODE?")
        return climate.isRunning() ? "CONSTANT\r\n" : "STANDBY\r\n";
    if (request == "MODE,CONSTANT")
        climate.setRunning(true);
    if (request == "TEMP?")
        return QByteArray::number(climate.now().celsius, 'f', 1) + ",-12.5,100.0,-70.0\r\n";
    if (request == "HUMI?")
        return QByteArray::number(climate.now().humidity, 'f', 0) + ",50,100,0\r\n";
    if (request == "RELAY?")
        return "ON, 1, 3\r\n";
    if (request.startsWith("TEMP,S"))
        set(climate, request.sliced(6).toDouble(), {});
    if (request.startsWith("HUMI,S"))
        set(climate, {}, request.sliced(6).toDouble());
    // Settings and the start fall through to here, and so does a request that none of the tests
    // knows.
    return "OK:" + request + "\r\n";
}

QByteArray answer30(Climate &climate, const QByteArray &address, const QByteArray &request)
{
    QByteArray value;
    if (request.startsWith("RRD,01,0001"))
        value = ',' + steps(climate.now().celsius, 100);
    if (request.startsWith("RRD,01,0005"))
        value = ',' + steps(climate.now().humidity, 10);
    // The value stands behind the 12 characters of the command: "WRD,01,0102,09C4" gives 2500,
    // thus 25 °C.
    if (request.startsWith("WRD,01,0102,"))
        set(climate, valueOf(request.mid(12, 4), 100), {});
    if (request.startsWith("WRD,01,0103,"))
        set(climate, {}, valueOf(request.mid(12, 4), 10));
    return address + request.first(3) + ",OK" + value + "00\r\n"; // nobody reads the check
}

QByteArray answer34(Climate &climate, const QByteArray &address, const QByteArray &request)
{
    // Whatever is not a reading counts as a write of the temperature, here in tenths: 00FA is 25
    // °C.
    if (request.startsWith("RRD"))
        return address + "RRD,OK," + steps(climate.now().celsius, 10) + ",00\r\n";
    set(climate, valueOf(request.mid(12, 4), 10), {});
    return address + "WRD,OK,00\r\n";
}

QByteArray answer36(Climate &climate, const QByteArray &address, const QByteArray &request)
{
    // This type sends its values as two raw bytes, high byte first, rather than as digits.
    const auto word = [](double value) {
        const auto whole = quint16(std::lround(value));
        return QByteArray().append(char(whole >> 8)).append(char(whole));
    };
    const QByteArray good = address + request.first(3) + ",OK,";
    if (request.startsWith("RRP"))
        return good + "0001," + word(climate.isRunning()) + "\r\n";
    if (request.startsWith("RCV")) {
        // The offset of 100 keeps frost positive: 25 °C is sent as 12500, and a set value is
        // turned back by 12500 / 100 - 100.
        return good + "00" + word((climate.now().celsius + 100) * 100) + "0000"
               + word(climate.now().humidity * 10) + "\r\n";
    }
    // The two bytes behind "WRP,0012,", which is 9 characters long. They are read before the
    // register is known, and used for the two set values alone.
    const double value = quint8(request[9]) << 8 | quint8(request[10]);
    if (request.startsWith("WRP,0001"))
        climate.setRunning(true);
    if (request.startsWith("WRP,0012"))
        set(climate, value / 100 - 100, {});
    if (request.startsWith("WRP,0013"))
        set(climate, {}, value / 10);
    return good + request.mid(4, 4) + "\r\n";
}

QByteArray answer41(Climate &climate, const QByteArray &address, const QByteArray &request)
{
    const QByteArray head = address + request.first(2);
    if (request.startsWith("51"))
        return checked(head + (climate.isRunning() ? "0001" : "0000") + QByteArray(12, '0')) + "*\r";
    if (request.startsWith("53")) {
        climate.setRunning(true);
        return checked(head + "00\x06" + QByteArray(18, '0')) + "*\r";
    }
    if (request.startsWith("01"))
        return checked(head + steps(climate.now().celsius, 100) + steps(climate.now().humidity, 100)) + "*\r";
    set(climate, valueOf(request.mid(2, 4), 10), valueOf(request.mid(6, 4), 10));
    return checked(head + "00") + "*\r";
}

QByteArray answer58(Climate &climate, const QByteArray &address, const QByteArray &request)
{
    // The reply repeats the address with '$' in place of its '#': "%01#" becomes "%01$".
    const QByteArray head = address.chopped(1) + '$' + request.first(2);
    if (request.startsWith("RCS"))
        return checked(head + (climate.isRunning() ? '1' : '0')) + '\r';
    if (request.startsWith("RDD")) {
        const QByteArray value = steps(climate.now().celsius, 100);
        // The low byte goes first: 25 °C is 09C4 and is sent as "C409". The write below swaps the
        // pairs back in the same way.
        return checked(head + value.last(2) + value.first(2)) + '\r';
    }
    if (request.startsWith("WDD0601206012"))
        set(climate, valueOf(request.mid(15, 2) + request.mid(13, 2), 100), {});
    else
        climate.setRunning(request.mid(13, 2) == "01");
    return checked(head) + '\r';
}

// Its programs: what the last one says is what it does.
QByteArray answer49(Climate &climate, const QByteArray &address, const QByteArray &request)
{
    const QList<QByteArray> fields = request.split(',');
    // The address has the form "STX,0,1,", so its field 2 is the chamber's number, which the reply
    // carries in front.
    const QByteArray head = "STX," + address.split(',')[2] + ",0," + fields[0];
    const auto values = [](const Climate::Air &air) {
        return QByteArray::number(air.celsius, 'f', 2) + ',' + QByteArray::number(air.humidity, 'f', 1);
    };
    if (fields[0] == "A") {
        return head + ",0," + (climate.isRunning() ? "1," : "0,") + values(climate.now()) + ','
               + values(climate.wanted()) + ",prog.pgm,1,1,336,0,7,END";
    }
    if (fields[0] == "O")
        return head + ",2,other.pgm,prog1.pgm,END";
    // Fields 6 and 7 of the program line hold the temperature and humidity; a missing field counts
    // as 0.
    if (fields[0] == "W")
        set(climate, fields.value(6).toDouble(), fields.value(7).toDouble());
    if (fields[0] == "E" || fields[0] == "S")
        climate.setRunning(fields[0] == "S");
    return head + ",OK,END";
}

QByteArray answer33(Climate &climate, const QByteArray &, const QByteArray &request)
{
    // The sole reading; the rest is taken as a set temperature behind 10 characters of command.
    if (request == "IN_PV_00")
        return "IN_PV_00_" + QByteArray::number(climate.now().celsius, 'f', 2) + "\r\n";
    set(climate, request.sliced(10).toDouble(), {});
    return "OK\r\n";
}

struct Language {
    int type;
    const char *end; // of a request
    // Gives what stands in front of a request to the chamber of that number.
    std::function<QByteArray(int number)> address;
    QByteArray (*answer)(Climate &climate, const QByteArray &address, const QByteArray &request);
};

const std::vector<Language> &languages()
{
    using Number = int;
    // Static, because the text units keep references to its entries for as long as they live; the
    // list must not change once it is built.
    static const std::vector<Language> all{
        {27, "\r\n", [](Number number) { return numbered(number, 1) + ','; }, answer27},
        {30, "\r\n", [](Number number) { return '\x02' + numbered(number, 2); }, answer30},
        {33, "\r\n", [](Number) { return QByteArray(); }, answer33},
        {34, "\r\n", [](Number number) { return '\x02' + numbered(number, 3) + ','; }, answer34},
        {36, "\x03\r\n", [](Number number) { return '\x02' + numbered(number, 3); }, answer36},
        {41, "*\r", [](Number number) { return '@' + numbered(number, 2); }, answer41},
        {49, ",END", [](Number number) { return "STX,0," + numbered(number, 1) + ','; }, answer49},
        {58, "\r", [](Number number) { return '%' + numbered(number, 2) + '#'; }, answer58},
    };
    return all;
}

// The type must stand in `maps` or in `languages()`; `maps` is searched first.
std::unique_ptr<ChamberUnit> makeChamber(int type, int number)
{
    if (const auto *map = std::ranges::find(maps, type, &Map::type); map != std::end(maps))
        return std::make_unique<RegisterChamber>(*map, number);
    const Language &language = *std::ranges::find(languages(), type, &Language::type);
    const QByteArray address = language.address(number);
    auto unit =
        std::make_unique<TextUnit>(language.end, [&language, address](TextUnit &own, const QByteArray &text) {
            const qsizetype at =
                text.indexOf(address); // a check may stand behind the end of the request before
            // An empty reply keeps this chamber silent when the request is for another one.
            return at < 0 ? QByteArray()
                          : language.answer(own.climate, address, text.sliced(at + address.size()));
        });
    // The answer functions of these types never start a chamber, so it has to run from the
    // beginning.
    unit->climate.setRunning(type == 30 || type == 33 || type == 34);
    return unit;
}

} // namespace

MainLine::MainLine(int type, const std::vector<int> &numbers) : m_type(type)
{
    for (const int number : numbers)
        add(number);
}

void MainLine::add(int number)
{
    // A number already in use gets a fresh chamber, and the state of the old one is lost.
    m_chambers[number] = makeChamber(m_type, number);
}

QByteArray MainLine::answer(QByteArrayView bytes)
{
    heard << bytes.toByteArray();
    QByteArray replies;
    // Each chamber gathers the bytes itself, so all must get them, even those a request is not
    // for.
    for (const auto &[number, chamber] : m_chambers)
        replies += chamber->answer(bytes);
    return replies;
}

} // namespace simulator
