/*
 * Does what boards of all kinds have in common: it checks the tag of a frame, keeps count of
 * commands and polls, has the frame answered and spoils the answer as the faults demand. The
 * answering itself goes to the loader while that is active, otherwise to the derived class by
 * `poll` or `carryOut`. Frames come back with the delays that the caller has to keep.
 */
#include "simulator/common/device.h"

#include "platform/bytes.h"

namespace simulator {
namespace {

constexpr int boardDigitAt = 4; // of a tag
constexpr int senderAt = 6;     // of a reply
constexpr int shortestFrame = 64;
constexpr int shortReplySize = 20;
constexpr quint8 resetCommand = 248;

} // namespace

bool useUp(int &counter)
{
    // The first test keeps a counter at zero from going negative.
    return counter > 0 && counter-- > 0;
}

bool areBoardsLifelike()
{
    return qEnvironmentVariableIsSet(lifelikeBoards);
}

Device::Device(int number) : m_number(number), m_tag("B00000"), m_random(unsigned(number) + 1)
{
    // Board 3 gets the tag "B00030". One sign has room for the numbers 0 to 9 only.
    m_tag[boardDigitAt] = char('0' + number);
}

Device::Answer Device::receive(QByteArrayView frame)
{
    // The counter comes last, so that frames that are too short or for another board use up no
    // lost request.
    if (frame.size() < shortestFrame || !frame.startsWith(m_tag) || faults.silent
        || useUp(faults.lostRequests))
        return {};

    const auto command = quint8(frame[commandAt]);
    const bool isPoll = platform::valueAt<quint16>(frame, commandAt) == pollMark && takesForPoll(frame);
    ++m_heard[command];
    if (isPoll)
        notePoll();
    else
        m_lastRequests[command] = frame.toByteArray();

    Answer answer{respond(frame, isPoll)};
    if (answer.frames.empty() || useUp(faults.lostReplies))
        return {};
    // The board is asked a second time, so the second frame is a fresh answer and not a copy.
    if (isPoll && answer.frames.size() == 1 && useUp(faults.bursts))
        std::ranges::move(respond(frame, isPoll), std::back_inserter(answer.frames));
    if (useUp(faults.shortReplies))
        answer.frames.front().truncate(shortReplySize);
    // Six bytes stand before the tag in a reply, so this is byte 10, which a shortened reply still
    // has.
    if (useUp(faults.foreignReplies))
        ++answer.frames.front()[senderAt + boardDigitAt];
    if (takesItsTime) {
        answer.delay = pickTime(500, 5000);
        answer.gap = pickTime(200, 1000);
    }
    // This comes after the usual delay and replaces it, while the gap stays.
    if (useUp(faults.lateReplies))
        answer.delay = faults.delay;
    return answer;
}

Device::Frames Device::respond(QByteArrayView frame, bool isPoll)
{
    if (quint8(frame[commandAt]) == resetCommand)
        reset();
    if (loader.isActive()) {
        loader.receive(frame);
        return {reply(Loader::replyKind)};
    }
    return isPoll ? poll() : carryOut(frame);
}

std::chrono::nanoseconds Device::takeLongestPollGap()
{
    // Counts as a poll, so that a gap still open is included and the next one starts now.
    notePoll();
    return std::exchange(m_longestPollGap, {});
}

void Device::notePoll()
{
    const auto now = std::chrono::steady_clock::now();
    m_longestPollGap = std::max(m_longestPollGap, now - std::exchange(m_lastPoll, now));
}

std::chrono::microseconds Device::pickTime(int shortest, int longest)
{
    const int timesAsSlow = std::max(qEnvironmentVariableIntValue(lifelikeBoards), 1);
    return timesAsSlow
           * std::chrono::microseconds(std::uniform_int_distribution(shortest, longest)(m_random));
}

QByteArray Device::reply(quint8 kind, QByteArrayView data) const
{
    // The data begins at byte 14, behind "RETSAM", the tag, a zero and the kind. Zeros fill it up
    // to 64 bytes; longer replies are not cut.
    return QByteArray("RETSAM")
        .append(m_tag)
        .append('\0')
        .append(char(kind))
        .append(data)
        .leftJustified(shortestFrame, 0);
}

} // namespace simulator
