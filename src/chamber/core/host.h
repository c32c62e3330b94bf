#pragma once

#include "chamber/core/configuration.h"
#include "chamber/core/journal.h"
#include "chamber/share/chambershare.h"
#include "platform/files/inifile.h"
#include "platform/time/moment.h"
#include "records/devices/chambershare.h"

#include <array>

namespace chamber {

// The type's sign in the window.
struct Lamp {
    QString text;
    QString color;
    bool blinks = false;
    bool operator==(const Lamp &) const = default;
};

// What drivers, cycle and window share. Any thread may call.
class Host
{
public:
    Host(Configuration served, ChamberShare blocks, double hurry = 1);

    const Configuration configuration;
    const ChamberShare share;
    const double haste; // tests let the pauses pass faster; limits for replies stay as they are
    Journal journal;

    Chamber &chamber(int number) { return m_chambers.at(number); }
    Clock::duration hurried(std::chrono::milliseconds time) const
    {
        return std::chrono::duration_cast<Clock::duration>(time / haste);
    }

    // That the chamber has a fault of its own, or none any more. The window marks it, and the tester suspends
    // its tests where the type's row in records/devices/chambertypes.cpp has `faultsHeeded`.
    void reportFault(int chamber, bool isFaulty);

    // "Debug.ini" in the system folder asks for more lines.
    bool isVerbose() const;

    QString settingsPath() const; // of the type: "EVType31.ini"
    Result<void> changeSettings(const std::function<void(platform::IniFile &)> &change);
    // Whether somebody else has changed the file since the last call of changeSettings().
    bool hasOldSettings() const;
    // The same for who then reads it. Not before two calls find the same time: reading writes the defaults
    // back, and would end what an editor still writes.
    bool noteWhetherSettingsChanged();

    void UpdateQueueStatus(const QString &text);
    QString queueStatus() const;
    // Rows of a table that only one type shows, by the table's name.
    void showRows(const QString &table, const QList<QStringList> &rows);
    QList<QStringList> rows(const QString &table) const;
    void setLamp(const Lamp &lamp);
    Lamp lamp() const;

    // For what makes it pointless to go on; say first what that is. The tester starts the program again.
    void endProgram() { m_isToEnd = true; }
    bool isToEnd() const { return m_isToEnd; }

    // Asks the operator on the UI thread while everything goes on. Nothing until there is an answer, which
    // then holds until forgetAnswers(), also a refusal.
    std::optional<QString> ask(const QString &subject, const std::function<QString()> &question);
    void forgetAnswers();
    // For such a question; without windows nobody chooses. Set before the controller starts.
    std::function<QString(const QString &title, const QString &folder)> chooseFile =
        [](const QString &, const QString &) { return QString(); };

    // What a type's drivers hand on to each other, as each change of the settings makes a new one.
    template<typename Memory>
    std::shared_ptr<Memory> memory()
    {
        if (!m_memory)
            m_memory = std::make_shared<Memory>();
        return std::static_pointer_cast<Memory>(m_memory);
    }

private:
    struct Answers;

    platform::DateTime timeOfSettings() const;

    std::array<Chamber, records::sharedChambers + 1> m_chambers; // entry 0 belongs to no chamber
    std::shared_ptr<Answers> m_answers;                          // outlives us in an open question
    std::shared_ptr<void> m_memory;
    mutable std::mutex m_settingsMutex;
    platform::DateTime m_settingsTime{}, m_seenTime{};
    mutable std::mutex m_mutex;
    QString m_queueStatus;
    Lamp m_lamp;
    std::map<QString, QList<QStringList>> m_rows;
    std::atomic<bool> m_isToEnd = false;
};

} // namespace chamber
