#include "nettools/boardloader/uploads.h"

namespace boardloader {
namespace {

using Clock = std::chrono::steady_clock;

constexpr int mostAtOnce = 8;

} // namespace

void Uploads::PrepareUploadLines(const std::vector<UploadOrder> &orders)
{
    m_log.add();
    if (orders.empty()) {
        m_log.add("-- No board(s) to download");
        m_log.add("-- If this is suspected to be an error, pls check System.ini, conn(s)/firewall");
        m_log.add("-- Restart TvkTest32.exe");
        m_log.add("-- If problem persists, contact support");
        return;
    }
    m_log.add("-- Uploading board(s)");
    for (const UploadOrder &order : orders)
        m_uploaders.emplace_back(order, m_log.add());
    m_log.add();
}

bool Uploads::mayStart(const TUploaderThread &uploader) const
{
    const auto anyWaits = [this](auto isOfKind) {
        return std::ranges::any_of(m_uploaders, [&](const TUploaderThread &each) {
            return !each.isStarted() && (each.*isOfKind)();
        });
    };
    if (std::ranges::count_if(m_uploaders, &TUploaderThread::isStarted) >= mostAtOnce)
        return false;
    if (anyWaits(&TUploaderThread::isBrick))
        return uploader.isBrick();
    if (anyWaits(&TUploaderThread::isCtlr))
        return uploader.isCtlr() && Clock::now() >= m_controllersDue;
    return true;
}

void Uploads::advance()
{
    for (auto uploader = m_uploaders.begin(); uploader != m_uploaders.end();) {
        if (!uploader->isStarted() && mayStart(*uploader)) {
            uploader->start(m_pace);
            if (uploader->isBrick())
                m_controllersDue = Clock::now() + m_pace.bricksAhead;
        }
        const bool isDone = uploader->Done(); // before the text, which has to be the final one then
        m_log.line(uploader->Line) = uploader->statusText();
        if (isDone) {
            m_failures += uploader->Failed();
            uploader = m_uploaders.erase(uploader);
        } else {
            ++uploader;
        }
    }
}

} // namespace boardloader
