#pragma once

#include "nettools/boardloader/log.h"
#include "nettools/boardloader/uploader.h"

#include <list>

namespace boardloader {

// The uploads of one discovery: eight at a time, bricks first, then controllers, then the rest.
class Uploads
{
public:
    Uploads(const Pace &pace, Log &log) : m_pace(pace), m_log(log) {}

    // Gives each its line in the log, or advises what to do when there is none.
    void PrepareUploadLines(const std::vector<UploadOrder> &orders);
    // Starts those whose turn it is, writes every status and lets go of those that have ended.
    void advance();

    bool AllThreadsDone() const { return m_uploaders.empty(); }
    int FailCnt() const { return m_failures; } // since the program's start

private:
    bool mayStart(const TUploaderThread &uploader) const;

    const Pace &m_pace;
    Log &m_log;
    std::list<TUploaderThread> m_uploaders;
    std::chrono::steady_clock::time_point m_controllersDue;
    int m_failures = 0;
};

} // namespace boardloader
