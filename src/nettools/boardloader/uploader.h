#pragma once

#include "nettools/boardloader/pace.h"
#include "platform/network/socket.h"

#include <atomic>
#include <thread>

namespace boardloader {

struct UploadOrder {
    platform::Endpoint board;
    int product = 0;
    QString BinFile;
    quint16 localPort = 0;
};

// Written by the upload's thread, read by the window's.
struct UploadProgress {
    std::atomic<float> Progress = 0; // percent
    std::atomic<int> Block = 0, Blocks = 0, Tries = 0;
};

// The whole conversation with one boot loader. The failure of a board that never took up the upload has no
// words. A stop leaves the board in its boot loader.
Result<void> UploadBoard(const UploadOrder &order, const Pace &pace, UploadProgress &progress,
                         const std::stop_token &stop = {});

// "█████-----"
QString ProgressBarText(float percent);

class TUploaderThread
{
public:
    TUploaderThread(UploadOrder order, int line) : Line(line), m_order(std::move(order)) {}

    void start(const Pace &pace);
    bool isStarted() const { return m_thread.joinable(); }
    bool Done() const { return m_isDone; } // however it went
    bool Failed() const { return m_isDone && !m_outcome; }

    bool isBrick() const;
    bool isCtlr() const;
    QString statusText() const;

    const int Line; // of its status in the log

private:
    const UploadOrder m_order;
    UploadProgress m_progress;
    Result<void> m_outcome; // the thread's until m_isDone is set
    std::atomic<bool> m_isDone = false;
    std::jthread m_thread;
};

} // namespace boardloader
