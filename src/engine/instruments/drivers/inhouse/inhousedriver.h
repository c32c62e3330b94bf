#pragma once

#include "engine/base/timing/sequence.h"
#include "engine/devices/fra/status.h"
#include "engine/instruments/mux/multiplexer.h"
#include "engine/instruments/scheduler/driver.h"
#include "engine/instruments/scheduler/sweepvalues.h"
#include "records/devices/fraunit.h"
#include "widgets/windows/windowslot.h"

namespace engine::instruments {

// Unit type 2, through the library TvkFRAlib. Its calls wait for the controller, so each runs on another
// thread, one at a time and in their order.
class TTrevikFRAForm final : public FraDriver
{
public:
    TTrevikFRAForm(FraSettings &settings, int FRANum, quint32 address);

    void Update() override;
    bool isReady() const override;
    bool isOutOfReach() const override;
    void SetMux(const Measurement &measurement) override;
    std::optional<bool> pollMux() override { return m_isSwitched; }
    std::optional<SweepOutcome> measure() override;
    void StopIT() override { ResetIT(); }
    void recover() override { ResetIT(); }
    bool isBusy() const override { return m_resetsUnderWay > 0 || m_externalMux.isBusy(); }
    void Show() override;
    void afterRestart(int MuxChan) override;
    void CloseIt() override;

private:
    enum class Stage { Free, Selected, Waiting, Loaded, Started, Over };
    using LibraryCall = std::function<qint32()>;
    using Continuation = std::function<void(qint32 result)>;

    void call(LibraryCall work, Continuation done = {});
    // A reset in the meantime cancels both.
    void callForSweep(LibraryCall work, Continuation done);

    void SelectExternalMux();
    void selectOwnChannel(int MuxChan);
    void takeStatus(qint64 tookMs);
    bool hasMissedStop() const;
    void followSweep();
    void watchCompletion();
    void LoadTest();
    void StartTest();
    void goOnTo(Stage stage, qint32 result);
    void ResetIT();

    const TFRASettings &m_settings;
    Multiplexer m_externalMux;
    records::TFRAStat FRAStat{};
    devices::fra::TFRAStatus m_status;
    int IgnoreCount = 0; // polls to leave out
    int CompleteTO = 0;  // seconds for which it has been complete
    bool m_isPinging = false;

    Measurement m_measurement;
    Stage m_stage = Stage::Free;
    std::optional<bool> m_isSwitched;
    std::optional<SweepOutcome> m_outcome;
    PointsOfSweep m_points;
    bool m_hasMissedAnswer = false; // in this sweep; the controller hands out each point only once
    quint64 m_resets = 0;
    int m_resetsUnderWay = 0;

    widgets::WindowSlot m_window;
    base::Sequence m_calls;
};

// Null when the unit has no address.
std::unique_ptr<FraDriver> makeInHouseDriver(FraSettings &settings, int FRANum);

} // namespace engine::instruments
