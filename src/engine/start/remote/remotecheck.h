#pragma once

#include <QString>

namespace engine::start {

enum class RemoteCheckResult : qint16 {
    NoSuchChannel = -1,
    Possible = 0,
    ChannelBusy = 1,
    NoProcedure = 2,
    MissingCall = 3,
    NameTaken = 4,
    InvalidName = 5,
    NoChamber = 6,
    DoesNotCompile = 7, // the recent system events tell why
};

// Whether a test could be started. `procedure` has its extension; the channel keeps `Crate`.
RemoteCheckResult CheckRemoteStartFile(int channel, const QString &testName, const QString &procedure,
                                       int chamber, float Crate);

} // namespace engine::start
