/*
 * Holds what the cycle's thread, the drivers and the window pass to each other, with one mutex for
 * what is displayed, one for the settings file and one for the operator's answers. Getters for
 * displayed values return copies, so a caller needs no lock. Changes of the settings file are told
 * by its time, which changeSettings() notes after our own writes.
 */
#include "chamber/core/host.h"

#include "platform/files/files.h"
#include "platform/files/inichange.h"
#include "platform/uithread.h"
#include "records/devices/chambertypes.h"

namespace chamber {

struct Host::Answers {
    std::mutex mutex;
    std::map<QString, std::optional<QString>> given; // nothing while the question is open
};

Host::Host(Configuration served, ChamberShare blocks, double hurry)
    : configuration(std::move(served)),
      share(std::move(blocks)),
      haste(hurry),
      m_answers(std::make_shared<Answers>())
{}

void Host::reportFault(int chamber, bool isFaulty)
{
    const std::atomic_ref<quint32> flags = share.flags(chamber);
    // The flag is taken back for any type but raised only where faultsHeeded is above 0; the
    // window is told in both cases.
    if (!isFaulty)
        flags &= ~records::EVFlag::Fault;
    else if (records::chamberType(configuration.type).faultsHeeded > 0)
        flags |= records::EVFlag::Fault;
    m_chambers.at(chamber).showError(isFaulty);
}

bool Host::isVerbose() const
{
    return platform::fileExists(configuration.systemFolder + "\\Debug.ini");
}

QString Host::settingsPath() const
{
    return QString("%1\\EVType%2.ini").arg(configuration.systemFolder).arg(configuration.type);
}

Result<void> Host::changeSettings(const std::function<void(platform::IniFile &)> &change)
{
    const std::scoped_lock lock(m_settingsMutex);
    const Result<void> changed = platform::changeIni(settingsPath(), change);
    // Noted under the same lock as the write, or our own change would look like somebody else's.
    m_settingsTime = timeOfSettings();
    return changed;
}

platform::DateTime Host::timeOfSettings() const
{
    return platform::fileTime(settingsPath()).value_or(platform::DateTime{});
}

bool Host::hasOldSettings() const
{
    const std::scoped_lock lock(m_settingsMutex);
    return timeOfSettings() != m_settingsTime;
}

bool Host::noteWhetherSettingsChanged()
{
    const std::scoped_lock lock(m_settingsMutex);
    const platform::DateTime time = timeOfSettings();
    // When an editor saves, the first call sees a new time and gives false; the second finds the
    // same time and gives true. That lasts until changeSettings() notes the time.
    return std::exchange(m_seenTime, time) == time && time != m_settingsTime;
}

void Host::UpdateQueueStatus(const QString &text)
{
    const std::scoped_lock lock(m_mutex);
    m_queueStatus = text;
}

QString Host::queueStatus() const
{
    const std::scoped_lock lock(m_mutex);
    return m_queueStatus;
}

void Host::showRows(const QString &table, const QList<QStringList> &rows)
{
    const std::scoped_lock lock(m_mutex);
    m_rows[table] = rows;
}

QList<QStringList> Host::rows(const QString &table) const
{
    const std::scoped_lock lock(m_mutex);
    const auto found = m_rows.find(table);
    return found == m_rows.end() ? QList<QStringList>() : found->second;
}

void Host::setLamp(const Lamp &lamp)
{
    const std::scoped_lock lock(m_mutex);
    m_lamp = lamp;
}

Lamp Host::lamp() const
{
    const std::scoped_lock lock(m_mutex);
    return m_lamp;
}

std::optional<QString> Host::ask(const QString &subject, const std::function<QString()> &question)
{
    {
        const std::scoped_lock lock(m_answers->mutex);
        if (const auto known = m_answers->given.find(subject); known != m_answers->given.end())
            return known->second;
        // An entry without text marks the question as open, so later calls don't put it a second
        // time.
        m_answers->given[subject] = std::nullopt;
    }
    platform::postToUi([answers = m_answers, subject, question] {
        // Asked without the lock, so that ask() doesn't block other threads while the operator
        // thinks.
        const QString answer = question();
        const std::scoped_lock lock(answers->mutex);
        answers->given[subject] = answer;
    });
    return std::nullopt;
}

void Host::forgetAnswers()
{
    const std::scoped_lock lock(m_answers->mutex);
    // Open questions stay, or the next ask() would put a second one beside them.
    std::erase_if(m_answers->given, [](const auto &answer) { return answer.second.has_value(); });
}

} // namespace chamber
