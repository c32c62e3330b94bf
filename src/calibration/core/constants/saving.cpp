/*
 * Puts the question whether new slopes and offsets are to be stored, then stores them and sends
 * them on to the boards. savingQuestion() changes nothing; the caller acts on its answer.
 * storeNewConstants() takes the given targets out of session.newConstants one by one, and
 * session.failedCalibrations follows what became of each. SaveCalibration() does this in a step of
 * the sequence and downloads to the channels that had something stored.
 */
#include "calibration/core/constants/saving.h"

#include "calibration/core/channels/saving.h"
#include "calibration/core/session.h"
#include "platform/texts/numbers.h"

namespace calibration {
namespace {

// One line for each external target whose new constants break the limits. Targets without new
// constants are passed over, and so are the board's own.
QStringList externalsBeyondLimits(const Session &session, const std::vector<Target> &targets)
{
    QStringList beyond;
    for (const Target &target : targets) {
        const auto found = session.newConstants.find(target);
        if (!target.isExternal() || found == session.newConstants.end()
            || isWithinLimits(session.tester.settings.constantLimits, found->second))
            continue;
        beyond << QString("Channel %1, %2: slope %3, offset %4")
                      .arg(session.tester.shownNumber(target.channel))
                      .arg(target.charges ? "ECC" : "ELC", platform::shownNumber(found->second.slope, 3),
                           platform::shownNumber(found->second.offset, 0));
    }
    return beyond;
}

} // namespace

platform::Message savingQuestion(const Session &session, const std::vector<Target> &targets,
                                 const QString &doubt)
{
    QStringList paragraphs{"Would you like to save new Calibration Slope and offsets?"};
    if (!doubt.isEmpty())
        paragraphs << doubt;
    if (const QStringList beyond = externalsBeyondLimits(session, targets); !beyond.isEmpty())
        paragraphs << metrology::beyondLimitsText(beyond);
    platform::Message question{.text = paragraphs.join("\n\n"),
                               .severity = platform::Severity::Question,
                               .buttons = {platform::Button::Yes, platform::Button::No}};
    // A second paragraph means that something speaks against saving, so that a hasty Enter must
    // not store it.
    if (paragraphs.size() > 1)
        question.enter = platform::Button::No;
    return question;
}

Result<SavedConstants> storeNewConstants(Session &session, const std::vector<Target> &targets)
{
    session.verifyData.noteConstants(session.tester); // before they are replaced
    SavedConstants saved;
    for (const Target &target : targets) {
        const auto found = session.newConstants.find(target);
        if (found == session.newConstants.end())
            continue;
        const auto stored = storeSlopeOffset(session.tester, target, found->second);
        // The target at hand and those after it keep their new constants, so another call can take
        // them up again.
        if (!stored)
            return failure(stored.error());
        // Rejected constants go too. The erasure has to follow the storing, which reads them
        // through `found`.
        session.newConstants.erase(found);
        if (!*stored) {
            session.failedCalibrations.insert(target);
            ++saved.rejected;
            continue;
        }
        session.failedCalibrations.erase(target);
        // Several ranges and both modes may belong to one channel, which is to be sent once.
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
        // After a failure, or if each one was rejected, no board needs telling; the count of
        // rejected ones still reaches the caller.
        if (!saved || saved->channels.empty())
            return take(saved);
        await<Result<void>>(
            steps,
            [=, &session](const Done &sent) {
                // If the sending fails, `take` gets that failure, though the files have the
                // constants by then.
                downloadCalConstants(session.tester, session.commands, saved->channels, sent);
            },
            [=](const Result<void> &sent) { take(sent.map([&] { return *saved; })); });
    });
}

} // namespace calibration
