#pragma once

#include "formation/core/model.h"
#include "formation/core/settings.h"
#include "formation/core/testerconfig.h"
#include "memshare/memshare.h"

#include <functional>
#include <memory>

namespace formation {

// What the windows want to hear of. All of it arrives on the UI thread.
struct FormationEvents {
    std::function<void()> updated;                    // state() has changed
    std::function<void(const QString &event)> logged; // for Events.log
    std::function<void(TrayPlace, int seconds)>
        contactsMove; // the operator waits for this location's contacts
    std::function<void(int board, BoardOutput)> outputSent;
};

// What the operator has confirmed.
struct TrayStart {
    TrayRun run;
    QByteArray trayLoadFile;  // whole, where the tray has one
    QStringList cellBarcodes; // of the tray's channels in their order; each becomes its test's comment
};

enum class StartResult { Started = 0, FormationFileExists = 1, DataFileExists = 2, Failed = 3 };

struct StartOutcome {
    StartResult result = StartResult::Started;
    QString problem;                  // why it failed, or what the cells of a started tray will lack
    bool isCombinedOtherwise = false; // the tester has other channels combined than its layout wants
};

// The running formation system. The windows call it from the UI thread, and no call waits: commands go to the
// supervision, which has its own thread, and whatever touches a disk goes to another.
class FormationSystem
{
public:
    // Connects to the tester's shared memory, finds the trays again that run, and starts the supervision.
    static Result<std::unique_ptr<FormationSystem>>
    open(const TShellSettings &settings, const formats::TSystemLayout &layout, FormationEvents events);
    ~FormationSystem(); // once all commands have reached the tester
    Q_DISABLE_COPY_MOVE(FormationSystem)

    const TShellSettings &settings() const;
    Result<void> SetIni(const TShellSettings &changed);     // stores them; the supervision follows at once
    int runningBeyond(const TSafetySettings &limits) const; // cells that these would take for faulty at once

    // The tester has started, maybe with other ranges of its channels.
    void readTesterAnew();

    // As the last pass of the supervision left it, or the last command.
    const SystemState &state() const;

    // Suspends what is active.
    void SuspendFormation(Target target);
    // Ask the operator first when there are such cells and the target is no single channel.
    int safetySuspended(Target target) const;
    // The same before the whole system goes on: these were suspended with their tray, or one by one.
    std::vector<int> suspendedAlone() const;
    int suspends() const;                                      // so far, by somebody
    bool hasSuspendedSince(int suspends, Target target) const; // any of its cells
    void ResumeFormation(Target target, bool all);             // those two kinds of cells too
    // Copies the data, resets the channels, and hands the formation files over to be graded.
    void StopFormation(Target target);

    // Before the start dialog: forgets what the last run left in this location's cells and looks at them
    // anew. `looked` gets false when the supervision doesn't answer.
    void prepareStart(TrayPlace place, std::function<void(bool looked)> done);
    void StartFormation(TrayPlace place, const TrayStart &start, std::function<void(StartOutcome)> done);

    struct Mark {
        int channel = 0;
        bool MarkEmpty = false, MarkBad = false;
    };
    void markChannels(const std::vector<Mark> &marks);
    void clearFaults(const std::vector<int> &channels); // they count towards their tray's status no more

    enum class LayoutFile { IsStored, ToBeStored };
    // Each location keeps its run. Refused, and nothing is changed, when a tray in use would lose its place
    // or get other channels. The layout's file is the one that has its name.
    void applyLayout(const formats::TSystemLayout &layout, LayoutFile file,
                     std::function<void(Result<void>)> done);

    void SetDigOut(int board, BoardOutput output);
    void raise(memshare::Flag flag); // ShowTester, HideTester, ShutDownTester
    void FlushToFile();

    // What the tester publishes at this moment.
    records::chInfoType channelInfo(int channel) const;
    const ChannelConfig &channelConfig(int channel) const;

private:
    struct Parts;

    explicit FormationSystem(std::unique_ptr<Parts> parts);
    void refreshStartDelay();
    void combineAnew(std::function<void(Result<void>)> done);

    std::unique_ptr<Parts> m_parts;
};

} // namespace formation
