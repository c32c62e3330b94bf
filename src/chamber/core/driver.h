#pragma once

#include "chamber/core/host.h"
#include "chamber/core/typesettings.h"
#include "records/devices/chambershare.h"

#include <ranges>

namespace chamber {

// What a driver is made from. The settings are read in its constructor and never change afterwards: a changed
// file makes a new driver.
struct Setup {
    Host &host;
    TypeSettings &settings;
};

// The chambers of one type. A driver only speaks: it sends, awaits and judges, and returns what came of it.
// When to speak, what waits, what is repeated and what the tester hears is decided around it.
//
// The chambers of one line take turns on a thread of their own, so that a silent one holds up none of another
// line. Every call for a chamber comes on its line's thread; what a driver keeps, it keeps for each chamber.
class Driver
{
public:
    struct Manners {
        // Reads its chambers in turn, each this often, and repeats a set point until it is taken. Without it
        // a chamber is read when the tester asks, and a set point is tried once.
        std::chrono::milliseconds betweenTurns{0};
        // Ends the program when no chamber has answered for 90 seconds, so that it is started afresh.
        bool endsWhenSilent = false;
        // Has a rule of its own for a set point whose values are open.
        bool takesOpenValues = false;
        // A set point of -99 is a stop.
        bool stopsAtMinus99 = false;
        // A set point of -999 is a stop, but only with "Debug.ini".
        bool stopsAtMinus999 = false;
        // attend() is called this often.
        std::chrono::milliseconds betweenAttendances{0};
        // `DigIn`, `DigOut` and their neighbours in the shared block are the driver's own.
        bool ownsExtension = false;
        int mostChambers = records::sharedChambers;
        // Where the settings don't say it as `MaxChambers` of [General_Settings].
        std::optional<int> chamberCount{};
        // Whether a changed settings file makes a new driver at once; otherwise those that read in turn do.
        std::optional<bool> rereadsSettings{};
        MainLink::Manners mainLink{};
    };

    Driver(const Setup &setup, const Manners &manners);
    virtual ~Driver() = default;
    Q_DISABLE_COPY_MOVE(Driver)

    // A chamber that is switched off in the settings, or has no address, is left alone. The cycle asks too.
    virtual bool serves(int /*chamber*/) const { return true; }
    // Chambers with the same text share a line. That of the main link, unless they have links of their own.
    virtual QString lineOf(int chamber) const;

    // Where the settings give each chamber a pace of its own.
    virtual std::chrono::milliseconds betweenTurnsOf(int /*chamber*/) const { return m_manners.betweenTurns; }

    // Looks at a new set point before it waits: it may correct values, or strike out what the chamber can't
    // do. A failure is told; whatever is left in `wanted` is still sent.
    virtual Result<void> accept(int /*chamber*/, SetPoint & /*wanted*/) { return {}; }
    // A reading without values says that there is none at present, as of a chamber that is switched off.
    virtual Result<Reading> read(int chamber) = 0;
    // Succeeds only when the chamber has taken every value. Switches it on where that is needed.
    virtual Result<void> set(int chamber, const SetPoint &wanted) = 0;
    // Succeeds when the chamber has taken it. A type whose chambers can't be stopped keeps the default.
    virtual Result<void> stop(int /*chamber*/) { return {}; }
    // The tester has been given this reading. From the cycle's thread.
    virtual void noteDelivery(int /*chamber*/, const Reading & /*reading*/) {}
    // What else a type has to look after between its turns.
    virtual void attend(int /*chamber*/) {}
    // The operator's command to this chamber, by the name that the type's controls give it.
    virtual void operate(int /*chamber*/, const QString & /*command*/) {}
    // The last call for a chamber, still on its line's thread: a serial port must be closed here.
    virtual void leave(int /*chamber*/) {}

    struct Silence {
        std::vector<int> chambers; // none of these has answered for 90 seconds
        bool isWhole = false;      // nor has any other
    };
    // Whether the program must start afresh. From the cycle's thread, as long as somebody is silent.
    virtual bool decideToGiveUp(const Silence &silence)
    {
        return m_manners.endsWhenSilent && silence.isWhole;
    }

    const Manners &manners() const { return m_manners; }
    // Whether there is something in it for such a chamber. Otherwise it stays as it is.
    bool isOrder(const SetPoint &wanted) const;
    bool readsInTurn() const { return m_manners.betweenTurns.count() > 0; }
    bool rereadsSettings() const { return m_manners.rereadsSettings.value_or(readsInTurn()); }
    ChamberRange range() const { return m_range; }
    auto chambers() const { return std::views::iota(m_range.first, m_range.last + 1); }

    void end() { m_stop.request_stop(); }
    bool ends() const { return m_stop.stop_requested(); }
    void leaveLine(const std::vector<int> &chambers);

protected:
    Host &host() const { return m_host; }
    const Configuration &configuration() const { return m_host.configuration; }
    Chamber &chamber(int number) const { return m_host.chamber(number); }
    // For a link to this chamber; one that several chambers share belongs to none of them.
    Wire wireOf(int chamber) const { return {m_stop.get_token(), &m_host.chamber(chamber)}; }
    Wire sharedWire() const { return {m_stop.get_token(), nullptr}; }

    // One exchange on the main link.
    Result<QByteArray> PingController(int chamber, QByteArrayView request);
    // False when the driver ends.
    bool pause(std::chrono::milliseconds time) const;

    void AddCommStatus(const QString &line) const { m_host.journal.AddCommStatus(line); }
    void logDetail(const QString &line) const; // only with "Debug.ini"
    // A failure whose sentence is told only with "Debug.ini".
    tl::unexpected<QString> detailedFailure(const QString &sentence) const
    {
        return failure(m_host.isVerbose() ? sentence : QString());
    }
    // Writes to the type's settings file without making a new driver. From any thread.
    Result<void> changeSettings(const std::function<void(platform::IniFile &)> &change) const;

private:
    Host &m_host;
    Manners m_manners;
    ChamberRange m_range;
    std::stop_source m_stop;
    std::mutex m_mutex; // for the map alone: each link belongs to one line
    std::map<QString, MainLink> m_mainLinks;
};

using MakeDriver = std::function<std::unique_ptr<Driver>(int type, const Setup &setup)>;

} // namespace chamber
