#pragma once

#include "platform/files/paths.h"
#include "platform/time/clock.h"

#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

namespace test {

// A file whose disk stands still: whoever is the first to open it for writing waits until `condition` holds,
// or for ten seconds.
class StillFile
{
public:
    StillFile(const QString &path, const std::function<bool()> &condition)
    {
        std::signal(SIGIO, SIG_IGN);
        const int file = ::open(platform::nativePath(path).toLocal8Bit().constData(), O_RDONLY | O_CLOEXEC);
        const auto refusal = [file] { return ::fcntl(file, F_SETLEASE, F_RDLCK) == 0 ? 0 : errno; };
        int reason = refusal();
        for (; reason == EAGAIN; reason = refusal()) // somebody writes to it just now
            platform::sleepMs(1);
        EXPECT_EQ(reason, 0) << "No lease on " << path.toStdString() << ": " << std::strerror(reason);
        m_waiting = std::jthread([=, this](const std::stop_token &end) {
            while (!end.stop_requested() && ::fcntl(file, F_GETLEASE) == F_RDLCK)
                platform::sleepMs(1);
            for (int ms = 0; !end.stop_requested() && !m_hasHeld && ms < 10'000; ++ms) {
                m_hasHeld = condition();
                platform::sleepMs(1);
            }
            ::close(file);
        });
    }

    // Whether the condition has come about while somebody waited for the disk.
    bool hasHeld() const { return m_hasHeld; }

private:
    std::atomic<bool> m_hasHeld = false;
    std::jthread m_waiting;
};

} // namespace test
