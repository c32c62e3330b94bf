/*
 * Finds where the tester software of either generation is installed and whether it runs. findTG
 * takes the folders from the root configuration, findNG from an ini file in the local application
 * data. Both return nothing when their file is missing, but an Installation with a problem text
 * when it exists and can't be read.
 */
#include "formats/config/installation.h"

#include "formats/rootconfig.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/inifile.h"
#include "platform/processes/instancelock.h"
#include "platform/processes/programs.h"

namespace formats {
namespace {

// The folders are joined with a backslash of their own, so one at the end would be doubled.
QString withoutBackslash(const QString &text)
{
    return text.endsWith(u'\\') ? text.chopped(1) : text;
}

std::optional<Installation> findTG()
{
    if (!platform::fileExists(rootConfigPath))
        return std::nullopt;
    // A configuration that can't be read in full gets a second try with the more lenient reader,
    // and only the error of that one is reported.
    const Result<RootConfig> config =
        readRootConfig().or_else([](const QString &) { return readIncompleteRootConfig(); });
    // Still an installation, but with all folders empty; callers must look at the problem before
    // they use a path.
    if (!config)
        return Installation{.problem = config.error()};
    const QString root = withoutBackslash(config->rootFolder);
    if (root.isEmpty())
        return std::nullopt;
    Installation found{.programFolder = root, .userFolder = root, .procedureFolder = root + "\\Procedur"};
    // Without a system name the program, user and procedure folders are known, while the system,
    // active and archive folders stay empty.
    if (const QString name = withoutBackslash(config->systemName); !name.isEmpty()) {
        // Takes the first folder that matches the name, or the configured name itself where none
        // does.
        found.systemID = platform::findFolders(root + "\\System", name).value(0, name);
        found.systemFolder = root + "\\System\\" + found.systemID;
        found.activeFolder = found.systemFolder + "\\Active";
        found.archiveFolder = found.systemFolder + "\\Archive";
    }
    return found;
}

std::optional<Installation> findNG()
{
    const QString folder = QString(platform::localAppDataFolder) + "\\Trevik\\";
    const QString path = folder + "ActiveProfile.ini";
    if (!platform::fileExists(path))
        return std::nullopt;
    Installation found;
    // A file that can't be read leaves its problem in the result and an empty IniFile, so each
    // name below takes its default.
    const platform::IniFile profile = platform::IniFile::load(path)
                                          .or_else([&](const QString &problem) { found.problem = problem; })
                                          .value_or(platform::IniFile());
    const auto named = [&](QStringView key, const char *otherwise) {
        // The backslash in front lets the names be appended straight to a folder; mid(1) takes it
        // off again for the system ID.
        return u'\\' + profile.readString(u"Trevik", key, otherwise);
    };
    const QString id = named(u"SystemID", "Trevik");
    found.systemID = id.mid(1);
    found.programFolder = platform::programFilesFolder + named(u"ProgramFolder", "Trevik");
    // The settings lie beside the profile, while tests, archive and procedures lie below the user
    // folder, which is made of drive, data folder and system ID.
    found.systemFolder = folder + found.systemID;
    found.userFolder = platform::systemDrive + named(u"DataFolder", "Trevik Data") + id;
    found.activeFolder = found.userFolder + "\\Active";
    found.archiveFolder = found.userFolder + "\\Archive";
    found.procedureFolder = found.userFolder + "\\Procedures";
    return found;
}

} // namespace

std::optional<Installation> findInstallation(Tester tester)
{
    return tester == Tester::TG ? findTG() : findNG();
}

bool isRunning(Tester tester)
{
    // One is recognised by its program name, the other by a named lock that it holds while it
    // runs.
    return tester == Tester::TG ? platform::isProgramRunning("TvkTest32")
                                : platform::InstanceLock::isHeld("TvkTest_MUTEX");
}

} // namespace formats
