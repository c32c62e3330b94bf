#pragma once

#include "engine/remote/users/sessions.h"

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

// Whether HandleRemoteRequest would carry the request out. Nothing when the client may not even read its
// channel.
std::optional<Verdict> admit(const TUDPData &request, const Client &client);

// Nothing when no reply is to be sent. `size` is the number of bytes that arrived.
std::optional<Reply> HandleRemoteRequest(const TUDPData &request, const Client &client,
                                         qsizetype size = sizeof(TUDPData));

// Those that must not begin in the middle of the operator's start or reset.
bool startsOrResets(Request request);

} // namespace engine::remote
