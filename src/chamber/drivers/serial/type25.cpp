/*
 * Reads and sets a bath's temperature with text commands, one command for each call. read() and
 * set() both go through open(), so a port that leave() has closed is opened again at the next use.
 * accept() strikes out the humidity, for which there is no command here.
 */
#include "chamber/core/driver.h"
#include "chamber/core/links/seriallink.h"
#include "platform/texts/numbers.h"

// One Thermo Scientific bath on the main link's serial port, which it speaks with in its own way.
namespace chamber {
namespace {

using namespace std::chrono_literals;

class Type25 final : public Driver
{
public:
    explicit Type25(const Setup &setup) : Driver(setup, {}), m_link(sharedWire()) {}

    QString lineOf(int) const override { return "COM"; } // the port has one bath, whatever its number
    Result<void> accept(int, SetPoint &wanted) override
    {
        wanted.humidity.reset();
        return {};
    }
    Result<Reading> read(int chamber) override;
    Result<void> set(int chamber, const SetPoint &wanted) override;
    void leave(int) override { m_link.close(); }

private:
    Result<void> open() { return m_link.open(configuration().mainLink.comPort, {.baud = 19200}); }

    SerialLink m_link;
};

Result<Reading> Type25::read(int chamber)
{
    // Either sign ends a reply, so one that stops at the carriage return counts as whole.
    // trimmed() later removes what remains of the line end.
    const auto isWhole = [](QByteArrayView reply) { return reply.endsWith('\n') || reply.endsWith('\r'); };
    const SerialLink::Ending ending{.firstWithin = 200ms, .quiet = 50ms, .atMost = 200ms, .isWhole = isWhole};
    const auto reply = open().and_then([&] { return m_link.ask("R T1\r\n", ending); });
    if (!reply)
        return failure(reply.error());
    // Noted before the text is parsed, so an odd answer still counts as a reply although the
    // reading fails.
    this->chamber(chamber).noteReply();
    const QString text = QString::fromLatin1(*reply), sign = "T1 ";
    // "T1 23.45" gives 23.45. The space belongs to the sign, so a reply that starts otherwise is
    // refused.
    const auto celsius =
        text.startsWith(sign) ? platform::parseFloat(text.sliced(sign.size()).trimmed()) : std::nullopt;
    if (!celsius)
        return failure(QString("The bath answers \"%1\" in place of its temperature.").arg(text.trimmed()));
    return Reading{.celsius = float(*celsius)};
}

// The bath doesn't answer to a set point.
Result<void> Type25::set(int, const SetPoint &wanted)
{
    // 37.456 goes out as "W SP 37.46". Success means that the link sent the command, not that the
    // bath took it.
    const QString command = "W SP " + platform::formatFixed(*wanted.celsius, 2) + "\r\n";
    return open().and_then([&] { return m_link.send(command.toLatin1()); });
}

} // namespace

std::unique_ptr<Driver> makeType25(const Setup &setup)
{
    return std::make_unique<Type25>(setup);
}

} // namespace chamber
