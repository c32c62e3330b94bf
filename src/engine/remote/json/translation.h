#pragma once

#include "engine/remote/json/params.h"
#include "engine/remote/requests/commands/startdata.h"
#include "records/remote/message.h"

#include <span>

// Each call is one binary request, and its result is made of that request's reply.
namespace engine::remote::json {

using records::u16;
using records::u32;
using records::u8;

struct Call {
    Params params;
    TUDPData request; // comes with the call's numbers, "Chan" and "Len"
    std::optional<std::vector<TestName>> testNames;
    bool isNameTaken = false; // one of these
};

struct Answer {
    const Call &call;
    const TUDPData &reply;  // all zeros for a client that is not logged in
    QByteArrayView payload; // as far as the reply goes
    bool isAdmitted;
};

enum Form : unsigned {
    ChannelTest = 1,  // "Chan" must name a channel
    TellsChannel = 2, // the result has "Chan"
    FixedLength = 4,
    NoChannel = 8,
    ChannelOrSelection = 16, // "Chan" may also be -1, 65535 or missing
};

inline constexpr unsigned aboutSystem = NoChannel | FixedLength;
inline constexpr unsigned aboutChannel = ChannelTest | TellsChannel;

struct Translation {
    Request request;
    unsigned form;
    void (*fill)(Call &); // null without params
    Members (*report)(const Answer &);
};

using Translations = std::span<const Translation>;

Translations systemTranslations();
Translations statusTranslations();
Translations commandTranslations();
Translations startTranslations();
Translations batteryTranslations();

// The member "Result".
Members outcome(const Value &result);
Members reportOk(const Answer &);
Members okOrFail(bool isOk);

struct Wording {
    int code;
    const char *text;
};
// "OK" for 0; `unknown` and the number for a code without a wording.
Members outcomeOf(int code, std::initializer_list<Wording> wordings, const char *unknown);

} // namespace engine::remote::json
