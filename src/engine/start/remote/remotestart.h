#pragma once

#include <QString>

#include <array>

// The advanced start as remote clients ask for it.
namespace engine::start {

struct RemoteStart {
    enum Option : quint8 { AppendToArchived = 1, ArchivedProcedure = 2, AddShelfTime = 4 };

    int channel = 0;
    QString testName;
    QString procedure; // without its extension
    QString comment;
    float Crate = 0;
    quint8 chamber = 0;
    quint8 options = 0;
    QString archivedName; // with its extension
    qint32 recordsBack = 0;
    // From here on a negative value stands for that of the archived test.
    float testTime = 0, stepTime = 0; // s
    qint16 step = 1;
    qint32 cycle = 0;
    std::array<qint32, 4> loops{};
    float capacity = 0, energy = 0; // Ah, Wh
};

// From 10 on: the StartResult with which the start was refused.
enum class RemoteStartResult : qint16 {
    Started = 0,
    NoSuchChannel = 1,
    ChannelBusy = 2,
    OptionNeedsArchive = 3,
    NoArchivedFile = 4,
    NoProcedure = 5, // also a name that would lead out of its folder
    StepOutOfRange = 6,
    NoSuchStep = 7,
    StepNotAllowed = 8,
    TooFewRecords = 9,
};

// After a refusal the channel is as it was.
RemoteStartResult StartTestFromRemote(RemoteStart start);

} // namespace engine::start
