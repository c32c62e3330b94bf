/*
 * Drives the controller with comma-separated commands, each known by its first letter, which ask()
 * also looks for in the reply. accept() settles both values, so set() can rely on them. set()
 * compares them with the controller's status and does nothing if they already run; otherwise it
 * suspends the running program, clears the next name, writes the program under it and starts it.
 * Failures to suspend or delete are only reported, while a failure to write or start ends the
 * step. The name counter is shared by all chambers.
 */
#include "chamber/drivers/mainlink/mainlinkdriver.h"
#include "formats/config/chambermaster.h"

#include <array>

// A controller that takes no plain set point: each is a short program that is written and started, under one
// of ten names that take turns.
namespace chamber {
namespace {

using namespace std::chrono_literals;

// The time between a reply and the next request; dropping it would send requests back to back.
constexpr auto afterReply = 200ms;

// The place in the list is the code that the status gives in its field 15, so entries may not be
// moved: 12 is "Water shortage".
constexpr std::array errorTexts = {
    "No error",
    "Temp sensor error",
    "Humid sensor error",
    "Temp & Humid converter error",
    "Communication off/interrupted",
    "Internal temp over limit",
    "Internal temp below limit",
    "Humid sensor error",
    "Environment temp over limit",
    "Environment sensor error",
    "Low humid converter error",
    "External temp over limit",
    "Water shortage",
    "C1 compressor error",
    "C2 compressor error",
    "Gas/Water pressure",
    "C1 compressor overload",
    "C2 compressor overload",
    "Fan overload",
};

// The driest air that the chamber can make is bound to a least temperature.
struct Range {
    // A humidity under `humidity` needs at least `celsius`: at 25 degC the first row turns down
    // 15%, while 25% passes all three.
    float celsius, humidity;
    const char *sentence;
};
constexpr std::array ranges = {
    Range{30, 20,
          "Error: Temperature setpoint must be at least 30 degC with Humidity setpoint from 10-19%.\r\n"
          "Please refer to the Temperature and Humidity Control Range chart in the KSON THS Manual."},
    Range{20, 30,
          "Error: Temperature setpoint must be at least 20 degC with Humidity setpoint from 20-29%.\r\n"
          "Please refer to the Temperature and Humidity Control Range chart in the KSON THS Manual."},
    Range{15, 40,
          "Error: Temperature setpoint must be at least 15 degC with Humidity setpoint from 30-39%.\r\n"
          "Please refer to the Temperature and Humidity Control Range chart in the KSON THS Manual"},
};

class Type49 final : public MainLinkDriver
{
public:
    explicit Type49(const Setup &setup);

    Result<void> accept(int chamber, SetPoint &wanted) override;
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    Result<void> stop(int chamber) override;

private:
    // Places in a reply split at its commas. FirstName and RunStatus share 5 because they belong
    // to different replies, the list of programs and the status.
    enum Field { Number = 1, Letter = 3, Count = 4, FirstName = 5, RunStatus = 5, Temp, Hum, TempSV, HumSV };

    Result<QStringList> ask(int chamber, const QString &command, const QString &expected,
                            const QString &complaint);
    Result<QStringList> readStatus(int chamber);
    Result<void> SuspendProgram(int chamber);
    bool ProgramExists(int chamber, const QString &name);
    void DeleteProgram(int chamber, const QString &name);
    Result<void> WriteProgram(int chamber, const QString &name, const QString &celsius,
                              const QString &humidity);
    Result<void> StartProgram(int chamber, const QString &name);

    // Goes from 0 to 9 and round again. The first program written is prog1.pgm, as set() counts up
    // before it uses the number.
    std::atomic<int> m_program = 0; // the last one written
};

Type49::Type49(const Setup &setup) : MainLinkDriver(setup, Manners{})
{
    for (const int chamber : chambers())
        setup.settings.number<quint8>(formats::chamberSection(chamber), "UnitID",
                                      1); // for the user's information
}

// The reply's fields; `expected` is what a foreign reply stands in place of.
Result<QStringList> Type49::ask(int chamber, const QString &command, const QString &expected,
                                const QString &complaint)
{
    const QString number = QString::number(chamber);
    // Command "A" for chamber 2 goes out as "STX,0,2,A,END".
    const auto reply = PingController(chamber, QString("STX,0,%1,%2,END").arg(number, command).toLatin1());
    if (!reply)
        return failure(reply.error());
    const QString text = QString::fromLatin1(*reply);
    QStringList fields = text.split(',');
    for (QString &field : fields)
        field = field.trimmed();
    // In the reply the chamber's number is the second field, in the request the third. value()
    // gives an empty text for a field that isn't there, so a short reply is turned down and not
    // read past its end. Of "D,prog3.pgm" only the D is compared.
    if (fields.value(Number) == number && fields.value(Letter) == command.first(1))
        return fields;
    return failure(host().isVerbose()
                       ? QString("%1\r\nreceived instead of %2 chamber %3").arg(text, expected, number)
                       : complaint);
}

Result<QStringList> Type49::readStatus(int chamber)
{
    return ask(chamber, "A", "expected response from",
               QString("Unexpected response received for chamber %1; Retrying....").arg(chamber));
}

Result<Reading> Type49::read(int chamber)
{
    const auto status = readStatus(chamber);
    if (!status)
        return failure(status.error());
    const auto celsius = platform::parseFloat(status->value(Temp));
    const auto humidity = platform::parseFloat(status->value(Hum));
    if (!celsius || !humidity)
        return failure("Failure reading controller. Retrying....");
    AddCommStatus(QString("Chamber %1 Temp: %2 degC, Hum: %3 %RH")
                      .arg(status->value(Number), status->value(Temp), status->value(Hum)));
    if (host().isVerbose()) {
        const auto error = platform::parseInt(status->value(15));
        // A code outside the table leaves the text empty.
        const bool isKnown = error && *error >= 0 && *error < int(errorTexts.size());
        AddCommStatus("__Run Status: \t\t" + status->value(RunStatus) + "\r\n__Temp. Set Value: \t"
                      + status->value(TempSV) + "\r\n__Hum. Set Value: \t\t" + status->value(HumSV)
                      + "\r\n__Program Name: \t\t" + status->value(10) + "\r\n__Program Cycle: \t\t"
                      + status->value(11) + "\r\n__Program Step: \t\t" + status->value(12)
                      + "\r\n__Hours left in program: \t" + status->value(13)
                      + "\r\n__Min. left in program:  \t" + status->value(14) + "\r\n__Error: \t\t\t"
                      + (isKnown ? errorTexts.at(size_t(*error)) : "") + "\r\n");
    }
    return Reading{.celsius = float(*celsius), .humidity = float(*humidity)};
}

// Its programs hold both values, so what a step leaves open is filled in here.
Result<void> Type49::accept(int chamber, SetPoint &wanted)
{
    constexpr float coldestAir = -70, hottestAir = 150, driestAir = 10, dampestAir = 100;
    // Empties `wanted` at once, so a failure below leaves no set point in it.
    const SetPoint ordered = std::exchange(wanted, {});
    const auto celsius = this->chamber(chamber).temperatureFor(ordered);
    if (!celsius)
        return failure(celsius.error());
    // Only the tests use the rounded value: 150.4 rounds to 150 and passes, and goes on as 150.4.
    const float rounded = std::nearbyint(*celsius);
    if (rounded > hottestAir || rounded < coldestAir)
        return failure("Error: Temperature setpoint from -70 to 150 degrees C is required.");

    float humidity = ordered.humidity.value_or(0);
    // A humidity that can't be had doesn't fail the step; it becomes 0 and the temperature stays.
    // 9.6 rounds to 10 and passes.
    if (ordered.humidity && (std::nearbyint(humidity) < driestAir || std::nearbyint(humidity) > dampestAir)) {
        AddCommStatus("Error: Humidity setpoint must be 10%, or more depending on temperature, up to 100%.");
        humidity = 0;
    }
    // 0 stands for no humidity, so the table is left aside.
    if (humidity != 0) {
        for (const Range &range : ranges) {
            if (rounded < range.celsius && std::nearbyint(humidity) < range.humidity) {
                AddCommStatus(range.sentence);
                humidity = 0;
            }
        }
    }
    wanted = {.celsius = *celsius, .humidity = humidity};
    return {};
}

Result<void> Type49::set(int chamber, const SetPoint &wanted)
{
    // The comparison below is of texts, so 25 and 50 must come back as "25.00" and "50.0" to count
    // as already set; any other spelling leads to a new program.
    const QString celsius = platform::formatFixed(*wanted.celsius, 2);
    const QString humidity = platform::formatFixed(*wanted.humidity, 1);
    const auto status = readStatus(chamber);
    if (!status)
        return failure(status.error());
    const auto runStatus = platform::parseInt(status->value(RunStatus));
    if (runStatus == 1 && status->value(TempSV) == celsius && status->value(HumSV) == humidity) {
        logDetail(QString("Chamber %1 is already running and set to %2 degC and %3 %RH.")
                      .arg(chamber)
                      .arg(celsius, humidity));
        return {};
    }
    pause(afterReply);
    // A run status that isn't a number differs from 0 too, so the chamber is suspended when in
    // doubt.
    if (runStatus != 0) {
        logDetail("Suspending chamber to re-program setpoints...");
        if (const auto suspended = SuspendProgram(chamber); !suspended)
            AddCommStatus(suspended.error());
        pause(1s);
    }
    constexpr int names = 10;
    m_program = (m_program + 1) % names;
    const QString name = QString("prog%1.pgm").arg(m_program);
    // ProgramExists() also says no when the list can't be read; the program is then written
    // without a deletion before it.
    if (ProgramExists(chamber, name))
        DeleteProgram(chamber, name);
    // The program is started only after its writing was confirmed.
    return WriteProgram(chamber, name, celsius, humidity)
        .and_then([&] { return StartProgram(chamber, name); })
        .map([&] { logDetail(QString("Controller for chamber %1 programmed successfully.").arg(chamber)); });
}

Result<void> Type49::stop(int chamber)
{
    // The message is given only after a confirmed suspension.
    return SuspendProgram(chamber).map([&] { AddCommStatus("Test ended. Chamber stopping..."); });
}

Result<void> Type49::SuspendProgram(int chamber)
{
    return ask(chamber, "E", "SUSPEND response from",
               QString("Error: Failed to SUSPEND chamber %1 in order to change program").arg(chamber))
        .map([](const QStringList &) {});
}

bool Type49::ProgramExists(int chamber, const QString &name)
{
    const auto names =
        ask(chamber, "O", "list of existing program names from",
            QString("Error: Failed to Read Existing program names from chamber %1.").arg(chamber));
    pause(afterReply);
    if (!names) {
        AddCommStatus(names.error());
        return false;
    }
    // The count in field 4 bounds the names, so what follows them in the reply isn't taken for
    // one. Without a number there, no name is found.
    return names->mid(FirstName, platform::parseInt(names->value(Count)).value_or(0)).contains(name);
}

void Type49::DeleteProgram(int chamber, const QString &name)
{
    const auto deleted = ask(chamber, "D," + name, "DELETE " + name + " from",
                             QString("Error: Failed to DELETE old program from chamber %1.").arg(chamber));
    pause(afterReply);
    if (!deleted)
        AddCommStatus(deleted.error());
}

Result<void> Type49::WriteProgram(int chamber, const QString &name, const QString &celsius,
                                  const QString &humidity)
{
    const QString values = ',' + celsius + ',' + humidity;
    // Both values stand in the command twice: 25.00 and 50.0 under prog1.pgm begin
    // "W,prog1.pgm,100,2,150,-70,25.00,50.0" and come again after six zeros. The fields carry no
    // names, so their order must stay.
    const auto written =
        ask(chamber, "W," + name + ",100,2,150,-70" + values + ",0,0,0,0,0,0" + values + ",336,15,0,0,0,0",
            "WRITE confirmation from",
            QString("Unexpected response received while programming chamber %1.").arg(chamber));
    // Comes before the return, so that the start command doesn't follow at once.
    pause(afterReply);
    return written.map([](const QStringList &) {});
}

Result<void> Type49::StartProgram(int chamber, const QString &name)
{
    // A reply with the right number and letter is all that counts as confirmation; its other
    // fields aren't looked at.
    return ask(chamber, "S," + name, "START confirmation from",
               QString("Unexpected response received while starting new program on chamber %1; Retrying....")
                   .arg(chamber))
        .map([](const QStringList &) {});
}

} // namespace

std::unique_ptr<Driver> makeType49(const Setup &setup)
{
    return std::make_unique<Type49>(setup);
}

} // namespace chamber
