#include "frontend/maintenance/users/rights.h"

#include "frontend/maintenance/users/loginform.h"
#include "frontend/maintenance/users/session.h"
#include "frontend/maintenance/users/usersfile.h"
#include "frontend/startup/engine/dll.h"
#include "frontend/startup/operator/alerts.h"
#include "frontend/startup/state/state.h"
#include "passwords/passwords.h"
#include "platform/texts/text.h"
#include "platform/time/clock.h"

#include <QScopedValueRollback>

namespace frontend {
namespace {

constexpr char channelDenied[] = "Invalid login or permission denied to one or more channels.";

bool isProtected()
{
    return settings().Enable_Password && (userData().PasswordProtection || usersFileFault());
}

bool goesByChannel(Right right)
{
    return right >= Right::StartTests && right <= Right::ForceStep;
}

// The others ask for name and password every time.
bool goesBySession(Right right)
{
    return right == Right::UseProcedureWorkbench || goesByChannel(right);
}

bool isKnown(Right right)
{
    return right >= Right::UseProcedureWorkbench && right <= Right::DisplaySettings;
}

void openSession(const QString &name)
{
    session().CurrentUserName = name;
    session().LastActivityTime = qint64(platform::tick64());
}

// Opens or renews the user's session if the user may.
bool admit(const QString &name, Right right, int channel)
{
    const UserRecord *user = userData().find(name);
    if (!user || !user->has(right))
        return false;
    const qint32 number = channel + 1;
    if (goesByChannel(right) && !dll::IsInRange(platform::toAnsi(user->Channels).constData(), &number))
        return false;
    openSession(name);
    return true;
}

bool hasSessionRunOut()
{
    const qint64 elapsedMs = qint64(platform::tick64()) - session().LastActivityTime + 500;
    return elapsedMs > userData().AutoLogoffSeconds * 1000;
}

bool sessionAdmits(Right right, int channel)
{
    return goesBySession(right) && !hasSessionRunOut() && admit(session().CurrentUserName, right, channel);
}

// The name of the user who logged in, or an empty one for a wrong login. Nothing after Cancel, and at once
// while another login is being asked for.
std::optional<QString> identify()
{
    if (session().isAsking)
        return std::nullopt;
    const QScopedValueRollback asking(session().isAsking, true);
    const std::optional<Login> login = askLogin();
    if (!login)
        return std::nullopt;
    const UserRecord *user = userData().find(login->name);
    return user && passwords::verify(QString(user->Password), login->password) ? login->name : QString();
}

} // namespace

Session &session()
{
    static Session theSession;
    return theSession;
}

QString loggedInUser()
{
    const bool noSessionLasts = userData().AutoLogoffSeconds <= 0;
    return noSessionLasts || !hasSessionRunOut() ? session().CurrentUserName : QString();
}

records::RightFlags admittedRights()
{
    if (!isProtected())
        return records::allRights;
    const UserRecord *user = userData().find(session().CurrentUserName);
    return user ? user->Rights : 0;
}

bool RightsOfCommand::admitUnasked(int channel)
{
    const bool isFirst = !std::exchange(m_hasBegun, true);
    if (!isProtected())
        return true;
    if (!isKnown(m_right))
        return false;
    const bool isAdmitted = sessionAdmits(m_right, channel) || admit(m_identified, m_right, channel);
    m_needsLogin |= isFirst && !isAdmitted;
    return isAdmitted;
}

bool RightsOfCommand::logIn()
{
    if (!std::exchange(m_needsLogin, false))
        return false;
    m_hasAskedForLogin = true;
    const std::optional<QString> name = identify();
    m_isCancelled = !name;
    m_identified = name.value_or(QString());
    return !m_identified.isEmpty();
}

QString RightsOfCommand::refusal() const
{
    return usersFileFault().value_or(goesBySession(m_right) ? channelDenied : records::featureDenied);
}

bool RightsOfCommand::IsAllowed(int channel)
{
    if (admitUnasked(channel))
        return true;
    if (!m_needsLogin)
        return false;
    if (logIn() && admit(m_identified, m_right, channel))
        return true;
    if (!m_isCancelled)
        alert(refusal());
    return false;
}

bool IsAllowed(Right right, int channel)
{
    return RightsOfCommand(right).IsAllowed(channel);
}

void SessionLogIn()
{
    if (const std::optional<QString> name = identify(); name && name->isEmpty())
        alert("Invalid login.");
    else if (name)
        openSession(*name);
}

void SessionLogOut()
{
    session().CurrentUserName.clear();
    session().LastActivityTime = 0;
}

} // namespace frontend
