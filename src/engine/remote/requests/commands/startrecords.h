#pragma once

#include "engine/base/neighbours/startrequest.h"
#include "engine/start/remote/remotestart.h"
#include "records/forward.h"

#include <optional>

// From the records in which clients ask for a start to what the start routine takes. There is nothing for a
// record with a name that would lead out of its folder, or with a number that is none.
namespace engine::remote {

struct Regime {
    QString file;
    QString firstProcedure; // with its extension
};

// Nothing unless the regime and its first procedure both exist. `name` may have an extension, which doesn't
// count.
std::optional<Regime> findRegime(const QString &name);

// `size` is the number of bytes that arrived.
std::optional<StartRequest> startRequestIn(const records::remote::TUDPData &request, qsizetype size);
std::optional<start::RemoteStart> restartIn(const records::remote::TUDPData &request);

struct StartQuestion {
    QString testName;
    QString procedure; // with its extension
    int chamber = 0;
    float Crate = 0;
};

StartQuestion startQuestionIn(const records::remote::TUDPData &request);

} // namespace engine::remote
