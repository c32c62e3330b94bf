/*
 * Reads and writes single Modbus registers over one serial link per chamber, filling in the steps
 * that SteppedDriver leaves open. Each request passes through readRegister or writeRegister to
 * ask, which frames it, checks the reply and logs both. A Unit keeps what is known of its chamber:
 * the link, three switch states that prepare fills, and the last confirmed temperature set point,
 * which lookAfter compares with the chamber's own. A request without a reply makes the switch
 * states unknown again, so prepare asks for them anew. connect must have made the link before
 * anything is asked.
 */
#include "chamber/core/links/seriallink.h"
#include "chamber/core/modbus/rtu.h"
#include "chamber/drivers/stepped/steppeddriver.h"
#include "platform/texts/numbers.h"

// Each chamber hangs on a serial port of its own and speaks Modbus RTU. Before it can be served, its control
// of temperature and humidity must be on, and its mode that of fixed values.
namespace chamber {
namespace {

using namespace modbus;
using namespace std::chrono_literals;
using std::chrono::milliseconds;

// Registers hold hundredths of a degree or of a percent: 23.5 is 2350.
constexpr double hundredths = 100;
// One unit address does for all chambers, since each is alone on its port.
constexpr quint8 unitAddress = 1, readFunction = 3, writeFunction = 6;
// A read reply is address, function, byte count, two data bytes and two of checksum: 7. A write is
// confirmed by address, function, two bytes each for register and value, and the checksum: 8.
constexpr qsizetype readReplySize = 7, writeReplySize = 8;

// The name only goes into log lines and failure texts; the address alone is sent.
struct Register {
    quint16 address;
    QString name;
};
// Reading and writing may use different addresses for the same thing: the mode is read at 10 but
// written at 300, the run state read at 11 and written at 105. The two status registers have one
// address for both.
const Register getMode{10, "[GetMode]"}, getRunState{11, "[GetRunState]"},
    getTemperature{12, "[GetTemperature]"}, getTempSetpoint{13, "[GetTempSetpoint]"},
    getHumidity{17, "[GetHumidity]"}, getTempStatus{113, "[GetTempStatus]"},
    getHumdStatus{114, "[GetHumdStatus]"}, setTemperature{100, "[SetTemperature]"},
    setHumidity{101, "[SetHumidity]"}, setRunState{105, "[SetRunState]"},
    setTempStatus{113, "[SetTempStatus]"}, setHumdStatus{114, "[SetHumdStatus]"}, setMode{300, "[SetMode]"};

class Type64 final : public SteppedDriver
{
public:
    explicit Type64(const Setup &setup);

    QString lineOf(int chamber) const override
    {
        return "COM " + QString::number(settingsOf(chamber).comPort);
    }
    Result<void> accept(int chamber, SetPoint &wanted) override;
    void noteDelivery(int chamber, const Reading &reading) override;
    void leave(int chamber) override { m_units.at(chamber).link.reset(); }

private:
    // A state taken from a register is one byte, 0 to 255, so -1 can't be mistaken for one.
    static constexpr int on = 1, unknown = -1;

    struct Unit {
        std::optional<SerialLink> link; // made by the thread that uses it
        // What the chamber last reported or confirmed. While a value equals on, switchOn sends
        // nothing for it.
        int tempStatus = unknown, humdStatus = unknown, mode = unknown;
        std::optional<quint16> setPoint; // as the register takes it, until the chamber is stopped
    };

    bool isConnected(int chamber) const override
    {
        const Unit &unit = m_units.at(chamber);
        return unit.link && unit.link->isOpen();
    }
    Result<void> connect(int chamber, bool isAgain) override;
    Result<bool> GetRunState(int chamber) override;
    Result<void> SetRunState(int chamber, bool runs) override;
    Result<void> prepare(int chamber) override;
    Result<float> GetTemp(int chamber) override;
    Result<float> GetHum(int chamber) override;
    void lookAfter(int chamber) override;
    Result<void> SetTemp(int chamber, float celsius) override;
    Result<void> SetHum(int chamber, float humidity) override;
    bool startsForOwnSetPoint() const override { return true; }

    Result<QByteArray> ask(int chamber, const QByteArray &request, qsizetype length, const QString &name);
    Result<quint16> readRegister(int chamber, const Register &from);
    Result<void> writeRegister(int chamber, const Register &to, quint16 value);
    Result<void> switchOn(int chamber, int &state, const Register &get, const Register &set);
    QString placeOf(int chamber) const
    {
        return QString("[C%1-%2").arg(chamber).arg(settingsOf(chamber).comPort);
    }

    std::map<int, Unit> m_units;
};

// Gives the signed hundredths as the register's bit pattern: 25.3 becomes 2530, and -40 becomes
// -4000, which is sent as 61536. In hundredths a qint16 reaches from -327.68 to 327.67; a value
// that roundTo can't fit gives nullopt, and the callers then send nothing.
std::optional<quint16> registerOf(float value)
{
    const auto steps = platform::roundTo<qint16>(value * hundredths);
    return steps ? std::optional(quint16(*steps)) : std::nullopt;
}

tl::unexpected<QString> tooMuch(float value)
{
    return failure(QString("%1 is more than such a chamber can be told.").arg(value));
}

Type64::Type64(const Setup &setup)
    : SteppedDriver(setup, readSettings(stepped::Serial, setup.settings.file(), setup.host.journal))
{
    // ask takes the wait from the desk at each request, not from the settings, so it has to be put
    // there first.
    desk().rxWait = settings().rxWait;
    desk().setLogging(true);
    // Makes an empty Unit for each chamber, so that at() finds it later. The link is left out
    // until connect.
    for (const int number : chambers())
        m_units[number];
}

Result<void> Type64::connect(int chamber, bool isAgain)
{
    constexpr milliseconds untilReady = 3s;
    constexpr int usualRate = 9600;
    const int port = settingsOf(chamber).comPort;
    // Settings that don't fit fall back quietly: a rate missing from baudRates becomes 9600, and
    // any stop or data bits other than 2 and 7 leave their flags false.
    const platform::SerialSettings line{
        .baud = std::ranges::count(stepped::baudRates, settings().baudRate) ? settings().baudRate : usualRate,
        .twoStopBits = settings().stopBit == 2,
        .sevenDataBits = settings().dataBits == 7};
    if (!isAgain) {
        log(QString(" >>> Serial: COM: %1, Baud: %2, SBit: %3, DBits: %4")
                .arg(port)
                .arg(line.baud)
                .arg(settings().stopBit)
                .arg(settings().dataBits));
    }
    Unit &unit = m_units.at(chamber);
    // emplace destroys the former link before it makes the new one, so a chamber never has two for
    // its port.
    const Result<void> opened = unit.link.emplace(wireOf(chamber)).open(port, line);
    if (!isAgain) {
        log(QString(" >>> Serial: COM: %1, Chamber: %2, Status: %3")
                .arg(port)
                .arg(chamber)
                .arg(opened ? "Connected!" : "Failed!"));
        // Waited once, after the first attempt, whether or not the port opened. Attempts to
        // connect again skip it and log only a failure.
        pause(untilReady);
    } else if (!opened) {
        log(QString(" %1 Chamber %2 @ COM%3 failed to connect!")
                .arg(now())
                .arg(chamber)
                .arg(port, 2, 10, QLatin1Char('0')));
    }
    return opened;
}

// Sends one request and returns the checked reply, whose length is that of the whole frame with
// its checksum. The chamber's link must exist, as it is used without a test.
Result<QByteArray> Type64::ask(int chamber, const QByteArray &request, qsizetype length, const QString &name)
{
    constexpr milliseconds betweenRequests = 50ms, betweenPieces = 200ms;
    const auto tell = [&](const QString &what, const QByteArray &frame) {
        log(QString(" %1 %2: %3], Data: %4\tLen: %5]")
                .arg(now(), what, placeOf(chamber), QString::fromLatin1(frame.toHex(':').toUpper()))
                .arg(frame.size()));
    };
    // The extra CR follows the checksum and isn't covered by it. writeRegister still compares with
    // the request without it.
    const QByteArray frame = settings().endsWithCr ? request + '\r' : request;
    tell("sent[Dst", frame);
    Unit &unit = m_units.at(chamber);
    // The first byte may take the whole timeout. After that the pause allowed between pieces is
    // 200 ms plus the desk's rxWait: with 50 there, 250 ms.
    const Result<QByteArray> reply =
        unit.link->ask(frame, {.firstWithin = timeout(),
                               .quiet = betweenPieces + milliseconds(desk().rxWait),
                               .isWhole = [&](QByteArrayView soFar) { return soFar.size() >= length; }});
    if (reply)
        tell("recv[Src", *reply);
    // A CR is cut off only if the reply is exactly one byte too long: 8 bytes instead of 7. A
    // frame of the right length whose checksum happens to end in that byte stays whole.
    const auto checked = reply.and_then([&](const QByteArray &bytes) {
        return rtuReply(bytes.size() == length + 1 && bytes.endsWith('\r') ? bytes.chopped(1) : bytes,
                        unitAddress, length);
    });
    if (!reply) { // it may have lost its power
        doubtRunState(chamber);
        // The set point is kept, so that lookAfter can write it again if the chamber comes back
        // without it. A reply that merely fails the check changes no state.
        unit.tempStatus = unit.humdStatus = unit.mode = unknown;
        log(QString(" %1 prob[Dst: %2], Func: %3 : No response!]").arg(now(), placeOf(chamber), name));
    } else if (!checked) {
        log(QString(" %1 prob[Src: %2], Func: %3 : bad checksum!]").arg(now(), placeOf(chamber), name));
    }
    // Comes after failures as well, so two requests are always at least this far apart.
    pause(betweenRequests);
    return checked;
}

Result<quint16> Type64::readRegister(int chamber, const Register &from)
{
    constexpr int header = 3;
    // Asks for one register. In the reply 01 03 02 09 2E with its checksum, the data begins after
    // three bytes, and 09 2E is 2350.
    return ask(chamber, rtuRequest(unitAddress, readFunction, from.address, 1), readReplySize, from.name)
        .and_then([&](const QByteArray &reply) -> Result<quint16> {
            if (quint8(reply[1]) != readFunction)
                return failure(
                    QString("Chamber %1 answers another request than %2.").arg(chamber).arg(from.name));
            return registerAt(QByteArrayView(reply).sliced(header), 0).value_or(0); // its length was checked
        });
}

Result<void> Type64::writeRegister(int chamber, const Register &to, quint16 value)
{
    const QByteArray request = rtuRequest(unitAddress, writeFunction, to.address, value);
    return ask(chamber, request, writeReplySize, to.name)
        .and_then([&](const QByteArray &reply) -> Result<void> {
            // A chamber confirms a write by repeating it, so the reply must match the request byte
            // for byte, checksum included.
            if (reply == request)
                return {};
            log(QString(" %1 prob[Src: %2], Func: %3 : bad checksum!]")
                    .arg(now(), placeOf(chamber), to.name));
            return failure(QString("Chamber %1 doesn't confirm %2.").arg(chamber).arg(to.name));
        });
}

Result<bool> Type64::GetRunState(int chamber)
{
    // Only the low byte counts: both 0x0001 and 0x0101 mean on.
    return readRegister(chamber, getRunState).map([](quint16 value) { return quint8(value) == on; });
}

Result<void> Type64::SetRunState(int chamber, bool runs)
{
    // Once a stop is confirmed the set point is forgotten, or lookAfter would go on writing it to
    // a chamber that has been stopped. After an unconfirmed stop it is kept.
    return writeRegister(chamber, setRunState, runs).map([&] {
        if (!runs)
            m_units.at(chamber).setPoint.reset();
    });
}

// Brings one switch to on and keeps what it learns in state. A 0 is overwritten, and state becomes
// on only when the write is confirmed; otherwise it stays 0 and the next call reads again. Any
// other value, say 2, is left alone and still returns success, so the caller has to look at state.
Result<void> Type64::switchOn(int chamber, int &state, const Register &get, const Register &set)
{
    if (state == on)
        return {};
    const Result<quint16> value = readRegister(chamber, get);
    if (!value)
        return failure(value.error());
    state = quint8(*value);
    return state == 0 ? writeRegister(chamber, set, on).map([&] { state = on; }) : Result<void>();
}

Result<void> Type64::prepare(int chamber)
{
    Unit &unit = m_units.at(chamber);
    // Each step runs only if the one before succeeded. Once all three are on, this sends nothing.
    const Result<void> done =
        switchOn(chamber, unit.tempStatus, getTempStatus, setTempStatus)
            .and_then([&] { return switchOn(chamber, unit.humdStatus, getHumdStatus, setHumdStatus); })
            .and_then([&] { return switchOn(chamber, unit.mode, getMode, setMode); });
    // Success alone isn't enough. With states 1, 0 and 2 the second is switched on but the third
    // stays 2, which ends in the failure below.
    if (!done || (unit.tempStatus == on && unit.humdStatus == on && unit.mode == on))
        return done;
    return failure(QString("Chamber %1 is in a state in which it can't be served.").arg(chamber));
}

Result<float> Type64::GetTemp(int chamber)
{
    return readRegister(chamber, getTemperature).map([](quint16 value) {
        // The cast to a signed type is needed below zero: 65336 is -200, so -2 °C; without it that
        // would read as 653.36.
        return float(qint16(value) / hundredths);
    });
}

Result<float> Type64::GetHum(int chamber)
{
    constexpr float most = 100;
    return readRegister(chamber, getHumidity).map([](quint16 value) {
        const auto humidity = float(qint16(value) / hundredths);
        // A reading above 100 is passed on as 0, not as a failure: 10000 gives 100, but 10001
        // gives 0.
        return humidity > most ? 0 : humidity;
    });
}

// A set point that the chamber has lost or that somebody has changed there is written again.
void Type64::lookAfter(int chamber)
{
    const auto kept = readRegister(chamber, getTempSetpoint);
    const std::optional<quint16> wanted = m_units.at(chamber).setPoint;
    const Chamber &orders = this->chamber(chamber);
    // Compared as register values, so no rounding of floats can make them differ. Nothing is
    // written if the read failed, no set point was confirmed, or a new set point or a stop is
    // pending, which the old value must not override.
    if (!kept || !wanted || *kept == *wanted || orders.setPointToSend() || orders.knowsStop())
        return;
    // This write is a request beyond the round's usual one, so it waits for a step of its own.
    awaitNextStep(chamber);
    writeRegister(chamber, setTemperature, *wanted); // compared again in the next round
}

Result<void> Type64::SetTemp(int chamber, float celsius)
{
    const auto value = registerOf(celsius);
    if (!value)
        return tooMuch(celsius);
    // Remembered only when the chamber has confirmed it, in the form that lookAfter reads back.
    return writeRegister(chamber, setTemperature, *value).map([&] { m_units.at(chamber).setPoint = *value; });
}

// Unlike the temperature, the humidity isn't remembered, so lookAfter doesn't restore it.
Result<void> Type64::SetHum(int chamber, float humidity)
{
    const auto value = registerOf(humidity);
    return value ? writeRegister(chamber, setHumidity, *value) : tooMuch(humidity);
}

Result<void> Type64::accept(int chamber, SetPoint &wanted)
{
    const auto text = [](const std::optional<float> &value) {
        return platform::formatFixed(value.value_or(0), 2);
    };
    const auto tell = [&](const QString &what, const QString &values) {
        log(QString(" %1 wrte[%2: %3], Data: %4]").arg(now(), what, placeOf(chamber), values));
    };
    // Logged before the limits are applied, so the log shows what was asked for and not what is
    // sent.
    if (wanted.celsius && wanted.humidity)
        tell("All", text(wanted.celsius) + ", " + text(wanted.humidity));
    else if (wanted.celsius)
        tell("Tmp", text(wanted.celsius));
    else
        tell("Hmd", text(wanted.humidity));

    const stepped::ChamberSettings &own = settingsOf(chamber);
    // Changes the caller's set point instead of refusing it: with limits of -40 and 150, 180
    // becomes 150. If the limits are the wrong way round the upper one wins, where std::clamp
    // would be undefined. Humidity isn't limited here.
    if (wanted.celsius)
        wanted.celsius = std::min(std::max(*wanted.celsius, float(own.minTemp)), float(own.maxTemp));
    return {};
}

void Type64::noteDelivery(int chamber, const Reading &reading)
{
    const auto text = [](const std::optional<float> &value) {
        return platform::formatFixed(value.value_or(0), 2);
    };
    log(QString(" %1 read[All: %2], Data: T= %3, H= %4]")
            .arg(now(), placeOf(chamber), text(reading.celsius), text(reading.humidity)));
}

} // namespace

std::unique_ptr<Driver> makeType64(const Setup &setup)
{
    return std::make_unique<Type64>(setup);
}

} // namespace chamber
