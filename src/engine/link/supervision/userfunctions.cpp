#include "engine/link/supervision/userfunctions.h"

#include "engine/base/state/shared.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace engine::link {
namespace {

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
    names->assign(std::size_t(base::channelCount()), {});
    const QString path = base::systemFile(u"UserFunctions.cfg");
    if (platform::isMissing(path))
        return {};
    return platform::readLines(path).map([](const QStringList &lines) {
        for (int channel = 0; channel < names->count(); ++channel) {
            const QString name = platform::trim(lines.value(channel));
            if (platform::isPlainFileName(name)
                && platform::fileExists(base::systemFile(u"TvkUserFunctions\\") + name))
                (*names)[channel] = name;
        }
    });
}

} // namespace engine::link
