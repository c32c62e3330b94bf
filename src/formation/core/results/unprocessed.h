#pragma once

#include "formation/core/settings.h"
#include "formation/core/threads/networkwork.h"
#include "formats/formation/formationfile.h"
#include "platform/time/moment.h"

#include <atomic>
#include <set>

namespace formation {

// Turns the formation files of ended trays into results: graded cells in the file itself, and an XML file for
// other programs. Each step can be repeated, so that neither a full disk nor the end of the shell loses or
// doubles a result. Used by one thread, but for stop().
class UnprocessedTrays
{
public:
    UnprocessedTrays(TShellSettings settings, const std::function<void(const QString &)> &log);

    void setSettings(const TShellSettings &settings) { m_settings = settings; }
    // One look at the folder. Tells the program that makes sheets of tray files, where there is one.
    void process(platform::DateTime now);
    // The look in progress ends with the cell that it reads, the next one begins with the same tray.
    void stop() { m_isStopping = true; }

private:
    Result<void> finishTray(const QString &name, platform::DateTime now);
    Result<void> storeResults(formats::FormationFile &tray, const QStringList &dataFiles, const QString &path,
                              const QString &archivedXml, platform::DateTime now) const;
    void push();
    void tellSpreadsheet() const;
    void logOnce(const QString &problem);

    TShellSettings m_settings;
    const std::function<void(const QString &)> m_log;
    std::set<QString> m_logged;
    std::atomic<bool> m_isStopping = false;
    NetworkWork m_pushes;
};

} // namespace formation
