#pragma once

#include "engine/remote/users/sessions.h"
#include "records/remote/message.h"

// The one door for requests, whichever port they came through.
namespace engine::remote {

using records::remote::Request;
using records::remote::TUDPData;

// What the bytes of a reply don't always tell.
enum class Verdict {
    Served,
    NotLoggedIn,
    ReadOnly, // the request needs full access to its channel
    NotDone,  // what the channel's state doesn't allow
};

struct Reply {
    TUDPData message;                       // begins as a copy of the request
    int length = records::remote::echoSize; // in bytes, header included
    Verdict verdict = Verdict::Served;
};

enum class Treatment {
    CarryOut,
    Refuse, // a start, a reset or a resume whose time is over
};

// Whether HandleRemoteRequest would carry the request out. Nothing when the client may not even read its
// channel.
std::optional<Verdict> admit(const TUDPData &request, const Client &client);

// Nothing when no reply is to be sent. `size` is the number of bytes that arrived.
std::optional<Reply> HandleRemoteRequest(const TUDPData &request, const Client &client,
                                         qsizetype size = sizeof(TUDPData),
                                         Treatment treatment = Treatment::CarryOut);

// What a request is about, for whoever sees to its turn.
struct Order {
    Request request = Request::Echo;
    int channel = records::remote::allChannels; // also for a start of the selected ones
};

// Those that must not begin in the middle of the operator's start or reset.
bool startsOrResets(Request request);
// Whether it may set that channel going.
bool maySetGoing(const Order &order, int channel);

} // namespace engine::remote
