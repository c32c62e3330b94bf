#pragma once

#include "records/rights.h"

#include <QString>

// May the person at the keyboard do this, on this channel? With protection off the answer is always yes.
// A check may wait for a login, so it never runs inside a timer branch. Channels count from 0.
namespace frontend {

using records::Right;

inline constexpr int noChannel = -1;

// Reads Perm.dat; the start-up calls it once, after the configuration.
void LoadUserData();

// Asks for name and password unless the session grants the right, and says so when it refuses.
bool IsAllowed(Right right, int channel = noChannel);

// The checks of one command that acts on several channels. The first is that of IsAllowed; the others are
// silent, and go by the session or by the user whom the first identified.
class RightsOfCommand
{
public:
    explicit RightsOfCommand(Right right) : m_right(right) {}

    bool IsAllowed(int channel);

    // A command that stops cells asks this of all channels first, and waits for nobody ...
    bool admitUnasked(int channel);
    // ... before it asks for a login, if the first one was refused. Whether somebody has logged in.
    bool logIn();

    // Or else it went by the login that was open.
    bool hasAskedForLogin() const { return m_hasAskedForLogin; }
    bool isCancelled() const { return m_isCancelled; } // the login that it asked for
    bool isInvalid() const { return m_hasAskedForLogin && !m_isCancelled && m_identified.isEmpty(); }
    QString refusal() const;

private:
    Right m_right;
    bool m_hasBegun = false;
    bool m_needsLogin = false;
    bool m_hasAskedForLogin = false;
    bool m_isCancelled = false;
    QString m_identified;
};

void SessionLogIn();
void SessionLogOut();

} // namespace frontend
