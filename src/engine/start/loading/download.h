#pragma once

#include "engine/start/board/turns.h"
#include "engine/start/request/refusal.h"

namespace engine::start {

// Compiles the procedure of a prepared channel, writes it into the data file and loads the board from there.
class ChannelDownload : public ChannelLoad
{
public:
    explicit ChannelDownload(int channel);
    Q_DISABLE_COPY_MOVE(ChannelDownload)

    bool advance() override;
    bool conclude() override;

private:
    link::BoardWork run();

    int m_channel;
    bool m_isInReach = true;
    Refusable<void> m_result = refusal("The start failed. The system event log tells why.");
    link::BoardWork m_work;
};

// Readies a procedure that a running test calls. Without it the test would be over, so this returns whether
// the channel can run it, and tells why not.
bool prepareCall(int channel, const QString &procedure);

// The operator, why a start failed.
void tell(const QString &text);

// Its events go to the log and to the list of recent events. A client may ask for what is refused as often as
// it likes.
void logRefusal(int channel, const Refusal &refusal, bool isOfClient);

} // namespace engine::start
