#pragma once

#include "calibration/core/constants/constants.h"
#include "calibration/core/link/commands.h"
#include "calibration/core/run/activity.h"
#include "calibration/core/steps.h"

namespace calibration {

struct Session;

enum class CalType { Current, Voltage, CurrentAndVoltage, ECC, ELC };
enum class Task { Verify, Calibrate, CalibrateVerify, VerifyCalibrateVerify };

// What the operator has chosen for a run.
struct RunPlan {
    CalType type = CalType::Current;
    Task task = Task::Calibrate;
    bool isAutomatic = false;     // the meter is read, and not typed
    bool leavesEquipment = false; // to the operator, who sets references with it
    bool hasReference = true;     // that the operator could take away too early
    std::vector<int> channels;
    std::vector<int> ranges;
    std::vector<bool> modes; // whether they charge, in the order of the run

    bool hasCurrent() const { return type == CalType::Current || type == CalType::CurrentAndVoltage; }
    bool hasVoltage() const { return type == CalType::Voltage || type == CalType::CurrentAndVoltage; }
    bool verifiesBefore() const { return task == Task::Verify || task == Task::VerifyCalibrateVerify; }
    bool calibrates() const { return task != Task::Verify; }
    bool verifiesAfter() const
    {
        return task == Task::CalibrateVerify || task == Task::VerifyCalibrateVerify;
    }
};

// What moves channels to calibrate, to verify or to test them; one run at a time. It ends by its last step,
// by stop() or by fail(). However it ends, its channels are switched off, and meter and equipment come to
// rest. After a stop or a failure not one step more runs, so nothing is set or stored.
class Run
{
public:
    enum class State { Idle, Running, Stopping };
    enum class Ending { Complete, Stopped, Failed };
    struct Listener {
        std::function<void(int panel, const QString &text)> status; // of the status bar
        std::function<void()> changed;                              // rows, progress or new constants
        std::function<void(State)> entered;
    };

    explicit Run(Session &session);

    Session &session;
    Sequence steps;
    RunPlan plan;
    Activity activity;
    bool NewValuesSaved = false;
    Listener listener;

    // `begin` adds the first steps. `ended` is told when everything is at rest.
    Result<void> start(const RunPlan &runPlan, std::function<void()> begin, Take<Ending> ended = {});
    void stop();
    void quit();                      // the same before the program closes: nobody is asked any more
    void fail(const QString &reason); // names it to the operator
    State state() const { return m_state; }
    bool isRunning() const { return m_state == State::Running; }
    // For whatever else would move its channels or its equipment: windows stay open beside a run.
    Result<void> checkIdle() const;
    // The same for the equipment alone.
    Result<void> checkEquipment() const;

    // All below add their steps, and end the run when a device doesn't obey.

    // A board that the run hasn't driven just before gets time to settle.
    void setOutput(const Target &target, double amperes, ControlType control = ControlType::ConstantOutput);
    // One plain order.
    void SetChannelOutput(int channel, const Output &output);
    void switchOff(int channel);
    // For a board that sits in its loader.
    void loadFirmware(int board);
    // Connects the channel to what its board measures; only system types 1 and 2 need that.
    void SelectCalChannel(int channel);
    void ReleaseCalChannel(int channel);
    // Stores the targets' new constants, and tells their boards.
    void save(const std::vector<Target> &targets);
    void tell(const QString &text, platform::Severity severity = platform::Severity::Information);
    // Goes on with the value, and ends the run with the failure's text.
    template<typename Value>
    Take<Result<Value>> orFail(Take<Value> next)
    {
        return [this, next = std::move(next)](const Result<Value> &result) {
            result ? next(*result) : fail(result.error());
        };
    }
    Done orFail(std::function<void()> next = {});

    // At once, and not as steps.

    // Its row in the running summary, for the rest of the run. The status bar follows.
    SummaryRow &begin(const Target &target, Phase phase);
    void showTarget(const Target &target, const QString &action);
    void showPoint(int point);
    void status(int panel, const QString &text) const; // other texts for the status bar
    // For what is read after the meter: the status bar says until `next` that the reference has to stay. With
    // an automatic meter only where the operator sets it.
    template<typename Value>
    Take<Value> whileReferenceStays(Take<Value> next)
    {
        if (!plan.hasReference || (plan.isAutomatic && !plan.leavesEquipment))
            return next;
        status(0, "Status: Reading, leave the reference as it is");
        return [this, next = std::move(next)](const Value &value) {
            status(0, "Status: Active");
            next(value);
        };
    }
    void addReading(const ReadingRow &row);
    void changed() const;
    // The whole record, with its log. One without readings leaves those of the same constants as they are.
    void store(VerifyType type, const Target &target, VerifyParam record);

private:
    void finish(Ending ending);
    void noteDriven(int channel);
    Done orFailAt(int channel);
    void enter(State state);

    State m_state = State::Idle;
    bool m_asksNobody = false;
    Ending m_ending = Ending::Complete;
    QString m_reason;
    Take<Ending> m_ended;
    std::vector<int> m_driven; // may be on
    std::optional<int> m_selected;
    std::vector<int> m_untold; // whose constants are stored, but not known to their boards yet
    int m_silentBoard = -1;
    Sequence m_rest; // what follows the steps
};

} // namespace calibration
