#include "calibration/core/constants/saving.h"

#include "calibration/core/channels/saving.h"
#include "calibration/core/session.h"

namespace calibration {

Result<SavedConstants> storeNewConstants(Session &session, const std::vector<Target> &targets)
{
    session.verifyData.noteConstants(session.tester); // before they are replaced
    SavedConstants saved;
    for (const Target &target : targets) {
        const auto found = session.newConstants.find(target);
        if (found == session.newConstants.end())
            continue;
        const auto stored = storeSlopeOffset(session.tester, target, found->second);
        if (!stored)
            return failure(stored.error());
        session.newConstants.erase(found);
        if (!*stored) {
            session.failedCalibrations.insert(target);
            ++saved.rejected;
            continue;
        }
        session.failedCalibrations.erase(target);
        if (std::ranges::find(saved.channels, target.channel) == saved.channels.end())
            saved.channels.push_back(target.channel);
    }
    return saved;
}

void SaveCalibration(Session &session, Sequence &steps, const std::vector<Target> &targets,
                     Take<Result<SavedConstants>> take)
{
    steps.then([=, &session, &steps] {
        const auto saved = storeNewConstants(session, targets);
        if (!saved || saved->channels.empty())
            return take(saved);
        await<Result<void>>(
            steps,
            [=, &session](const Done &sent) {
                downloadCalConstants(session.tester, session.commands, saved->channels, sent);
            },
            [=](const Result<void> &sent) { take(sent.map([&] { return *saved; })); });
    });
}

} // namespace calibration
