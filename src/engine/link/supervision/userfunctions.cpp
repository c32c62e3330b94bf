/*
 * Keeps one file name of a user library for each channel, in an array in memory and, line by line,
 * in a text file. Loading clears the array and then fills it from the file. Storing goes the other
 * way round: the array changes once the file has been replaced, so a failed write leaves the old
 * names in force.
 */
#include "engine/link/supervision/userfunctions.h"

#include "engine/base/state/shared.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/texts/text.h"

namespace engine::link {
namespace {

constexpr QStringView assignmentFile = u"UserFunctions.cfg";
constexpr QStringView libraryFolder = u"TvkUserFunctions";

constinit UnitOf<base::Array<QString>> names;

} // namespace

Unit &userFunctionsUnit()
{
    return names;
}

base::Array<QString> &userFunctionNames()
{
    return *names;
}

Result<void> LoadUserFunctions()
{
    // Cleared before anything can fail: without a readable file no channel keeps a name from an
    // earlier load.
    names->assign(std::size_t(base::channelCount()), {});
    const QString path = base::systemFile(assignmentFile);
    if (platform::isMissing(path))
        return {};
    return platform::readLines(path).map([](const QStringList &lines) {
        for (int channel = 0; channel < names->count(); ++channel) {
            // value() gives an empty text behind the last line, so a file with fewer lines than
            // channels does no harm.
            const QString name = platform::trim(lines.value(channel));
            if (platform::isPlainFileName(name)
                && platform::fileExists(base::systemFile(libraryFolder) + u'\\' + name))
                (*names)[channel] = name;
        }
    });
}

Result<void> StoreUserFunctions(const base::Array<QString> &libraries)
{
    const QStringList lines(libraries.begin(), libraries.end());
    return platform::replaceLines(base::systemFile(assignmentFile), lines).map([&] { *names = libraries; });
}

QStringList installedUserLibraries()
{
    return platform::findFiles(base::systemFile(libraryFolder), "*.dll");
}

} // namespace engine::link
