#include "engine/base/state/arrays.h"
#include "engine/base/state/shared.h"
#include "engine/base/stores/configstores.h"
#include "platform/files/files.h"
#include "records/devices/auxassignment.h"
#include "records/devices/auxiliary.h"
#include "records/status.h"

#include <numeric>

namespace engine::base {
namespace {

using namespace records;

constexpr QStringView assignmentFile = u"AuxAssignment.dat";
constexpr QStringView oldFile = u"chPos.dat";
constexpr int inputsInStatus = std::extent_v<decltype(Taux_data::AsWords)>;

// The record of chPos.dat, which AuxAssignment.dat has replaced.
struct OldAssignment {
    std::array<u16, panelKinds> NrInput;
    u16 Unused;
    std::array<u16, inputsInStatus> AbsAuxPos;
};
static_assert(sizeof(OldAssignment) == 116);

int total(const std::array<u16, panelKinds> &counts)
{
    return std::accumulate(counts.begin(), counts.end(), 0);
}

// Unused for an input that the tester lacks.
int kindOf(u16 input)
{
    const int board = (input - 1) / auxInputsPerBoard;
    if (input == 0 || !shared().auxBoards.has(board))
        return PanelKind::Unused;
    return shared().auxBoards[board].Panel[(input - 1) % auxInputsPerBoard / auxInputsPerPanel].Kind;
}

// Whoever looks for the inputs of a kind counts on this order, and a panel may have got another kind since
// the file was written. What isn't counted comes last.
void sortByKind(TAuxAssignment &assignment)
{
    std::ranges::stable_sort(assignment.AbsAuxPos, {}, [](u16 input) {
        return std::pair(kindOf(input) == PanelKind::Unused, kindOf(input));
    });
}

void clearAssignments()
{
    std::ranges::fill(arrays().auxAssignments, TAuxAssignment{});
}

void assign(int channel, u16 input)
{
    if (input != 0 && arrays().auxAssignments.has(channel))
        arrays().auxAssignments[channel].AbsAuxPos.push_back(input);
}

Result<void> convertOldFile()
{
    const auto take = [](int channel, const OldAssignment &old) {
        for (int i = 0; i < std::min(total(old.NrInput), inputsInStatus); ++i)
            assign(channel, old.AbsAuxPos[i]);
    };
    return noteRead(oldFile, readRecords<OldAssignment>(oldFile, channelCount(), take))
        .and_then(StoreAuxAssignment);
}

Result<void> readAssignments()
{
    const auto take = [](int, AuxAssignmentEntry entry) { assign(entry.channel, entry.input); };
    return noteRead(assignmentFile,
                    readRecords<AuxAssignmentEntry>(assignmentFile, std::numeric_limits<int>::max(), take));
}

} // namespace

void CountAuxInputsByKind()
{
    for (TAuxAssignment &assignment : arrays().auxAssignments) {
        assignment.NrInput = {};
        for (const u16 input : assignment.AbsAuxPos) {
            if (const int kind = kindOf(input); kind >= PanelKind::Voltage && kind <= panelKinds)
                ++assignment.NrInput[kind - PanelKind::Voltage];
        }
    }
}

Result<void> LoadAuxAssignment()
{
    clearAssignments();
    const Result<void> loaded =
        platform::isMissing(systemFile(assignmentFile)) ? convertOldFile() : readAssignments();
    CountAuxInputsByKind();
    for (int channel = 0; channel < arrays().auxAssignments.count(); ++channel) {
        sortByKind(arrays().auxAssignments[channel]);
        const int beyondStatus = total(arrays().auxAssignments[channel].NrInput) - inputsInStatus;
        arrays().extendedAuxReadings[channel].assign(std::size_t(std::max(beyondStatus, 0)), 0);
    }
    return loaded;
}

Result<void> StoreAuxAssignment()
{
    QByteArray content;
    for (int channel = 0; channel < arrays().auxAssignments.count(); ++channel) {
        for (const u16 input : arrays().auxAssignments[channel].AbsAuxPos)
            content.append(platform::bytesOf(AuxAssignmentEntry{u16(channel), input}));
    }
    return checkWasRead(oldFile).and_then([] { return checkWasRead(assignmentFile); }).and_then([&] {
        return platform::replaceFile(systemFile(assignmentFile), content);
    });
}

} // namespace engine::base
