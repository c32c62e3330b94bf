#include "engine/start/request/supported.h"

#include "engine/base/state/shared.h"
#include "engine/link/unserved.h"
#include "engine/link/vocabulary.h"
#include "engine/start/request/chamber.h"
#include "engine/start/request/refusal.h"
#include "platform/files.h"
#include "platform/text.h"

namespace engine::start {
namespace {

struct Need {
    bool present;
    const char *what;
};

Checked refuseFirstOf(std::initializer_list<Need> needs)
{
    const auto need = std::ranges::find_if(needs, &Need::present);
    return need == needs.end() ? Checked() : objection(StartResult::Unsupported, notSupported(need->what));
}

// Line n of the list names the library of channel n. A list that can't be read may name one.
bool hasUserLibrary(int channel)
{
    const QString list = base::systemFile(u"UserFunctions.cfg");
    if (!platform::fileExists(list))
        return false;
    const Result<QByteArray> content = platform::readFile(list);
    if (!content)
        return true;
    const QString name = platform::trim(platform::fromAnsi(content->split('\n').value(channel)));
    return !name.isEmpty() && platform::fileExists(base::systemFile(u"TvkUserFunctions") + "\\" + name);
}

} // namespace

Checked checkSupported(const StartRequest &request)
{
    if (const Result<void> served = link::checkTesterIsServed(); !served)
        return objection(StartResult::Unsupported, served.error());
    return refuseFirstOf({
        {link::isOneOf(base::settings().Initialization_Screen, 1, 6), "The window for the initial data"},
        {!request.CANprof.isEmpty(), "A test with a CAN profile"},
        {request.ChamberNum > 0 && hasCANChambers(), "A chamber on a CAN link"},
    });
}

Checked checkSupported(int channel)
{
    return refuseFirstOf({
        {hasUserLibrary(channel), "A channel with a user library"},
        {base::shared().positions[channel].SMBbrd != 0 && base::settings().SMB4_Boards > 0,
         "A channel with a smart-battery module"},
    });
}

Checked checkSupportedProcedure(const QString &description)
{
    return refuseFirstOf({{QString(description).remove(u' ').contains(u"[DLL=", Qt::CaseInsensitive),
                           "A procedure with a user library"}});
}

} // namespace engine::start
