#pragma once

#include "chamber/core/driver.h"
#include "chamber/core/stepped/desk.h"
#include "chamber/core/stepped/settings.h"

namespace chamber {

// Chambers that each have a connection of their own and are asked for one thing at a time: temperature,
// humidity and one more. A set point comes first. One that runs is switched on again after a lost connection,
// unless it was stopped.
class SteppedDriver : public Driver
{
public:
    bool serves(int chamber) const override { return settingsOf(chamber).isActive; }
    std::chrono::milliseconds betweenTurnsOf(int chamber) const override
    {
        return std::chrono::milliseconds(settingsOf(chamber).pollInterval);
    }
    Result<Reading> read(int chamber) final;
    Result<void> set(int chamber, const SetPoint &wanted) final;
    Result<void> stop(int chamber) final;

protected:
    SteppedDriver(const Setup &setup, stepped::Settings settings);

    virtual bool isConnected(int chamber) const = 0;
    virtual Result<void> connect(int chamber, bool isAgain) = 0;
    virtual Result<bool> GetRunState(int chamber) = 0;
    virtual Result<void> SetRunState(int chamber, bool runs) = 0;
    // What a running chamber needs before it can be served.
    virtual Result<void> prepare(int /*chamber*/) { return {}; }
    virtual Result<float> GetTemp(int chamber) = 0;
    virtual Result<float> GetHum(int chamber) = 0;
    virtual void lookAfter(int chamber) = 0; // the third step of a round
    virtual Result<void> SetTemp(int chamber, float celsius) = 0;
    virtual Result<void> SetHum(int chamber, float humidity) = 0;
    // Whether the set point for the program's start also starts a chamber that is off.
    virtual bool startsForOwnSetPoint() const { return false; }

    const stepped::Settings &settings() const { return m_settings; }
    const stepped::ChamberSettings &settingsOf(int chamber) const;
    std::chrono::milliseconds timeout() const { return std::chrono::milliseconds(m_settings.timeout); }
    int triesOf(int chamber) const { return m_stations.at(chamber).tries; }
    void awaitNextStep(int chamber);
    // For a link that stays open when the chamber falls silent.
    void doubtRunState(int chamber);

    stepped::Desk &desk() const { return *m_desk; }
    void log(const QString &line) const { m_desk->log(line); }
    static QString now();

private:
    enum class Run { Unknown, Off, On };
    enum class Step { Temperature, Humidity, Third };

    struct Station {
        Run run = Run::Unknown;
        bool isToRun = false;
        SetPoint held; // acknowledged since it was last switched on or connected
        int triedOrder = 0;
        Step step = Step::Temperature;
        Clock::time_point lastStep;
        Result<std::optional<float>> celsius =
            std::nullopt; // what came of the last request, if there was one
        std::optional<float> humidity;

        std::optional<Clock::time_point> lastTry; // to connect
        int tries = 0;                            // to connect again
        QString complaint;                        // of the last one that failed

        void forget(Run known);
    };

    // After a failure it tries again only now and then, unless it is urgent.
    Result<void> keepConnected(int chamber, bool isUrgent = false);
    Result<void> keepRunning(int chamber);
    Result<void> takeTurn(int chamber);
    void takeStep(int chamber);

    stepped::Settings m_settings;
    std::shared_ptr<stepped::Desk> m_desk;
    std::map<int, Station> m_stations;
};

} // namespace chamber
