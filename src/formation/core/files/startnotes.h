#pragma once

#include "formation/core/settings.h"
#include "formation/core/threads/networkwork.h"
#include "formats/formation/formationfile.h"

namespace formation {

// A tray's start is noted on the barcode server (".TRAY_BC"), so that its next scan finds the next step of
// its regime. Each note waits in a folder of this tester until it is there.

QString waitingNotesFolder(const QString &systemFolder);

// Before the formation file, whose name `fileName` is; without that one the note counts for nothing.
Result<void> storeStartNote(const TShellSettings &settings, const formats::FormationFile &file,
                            const QString &fileName);

// The folder of the notes, for systems that write them.
Result<void> prepareTrayFolder(const TShellSettings &settings);

// Takes the notes to the server. Used by the thread that stores them.
class StartNotes
{
public:
    StartNotes(TShellSettings settings, std::function<void(const QString &)> log)
        : m_settings(std::move(settings)), m_work(std::move(log))
    {}

    void setSettings(const TShellSettings &settings) { m_settings = settings; }
    void send(); // returns at once

private:
    TShellSettings m_settings;
    NetworkWork m_work;
};

} // namespace formation
