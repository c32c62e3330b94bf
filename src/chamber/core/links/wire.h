#pragma once

#include "chamber/core/chamber.h"

#include <QByteArray>

#include <stop_token>

namespace chamber {

// What every link is made with: whose it is, and what ends its waits.
struct Wire {
    std::stop_token stop;
    Chamber *chamber = nullptr; // none, where several share the link

    void noteReply() const
    {
        if (chamber)
            chamber->noteReply();
    }
};

inline constexpr std::chrono::milliseconds replyLimit = std::chrono::seconds(5);

// Takes a whole reply out of what has arrived, together with rubbish before it; nothing while more must come.
// A text or frame reaches us in pieces, and a late reply to an earlier request may lie before ours.
using TakeReply = std::function<std::optional<QByteArray>(QByteArray &arrived)>;

TakeReply upTo(QByteArray end);      // with the end: "\r\n"
TakeReply ofLength(qsizetype bytes); // exactly so many

} // namespace chamber
