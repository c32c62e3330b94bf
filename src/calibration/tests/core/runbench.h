#pragma once

#include "calibration/core/run/driver.h"
#include "calibration/tests/core/bench.h"
#include "simulator/calibrators/rig.h"

namespace test {

// Runs on the bench, with an engineer and all calibration equipment. Pauses pass 20 times as fast.
class RunBench
{
public:
    explicit RunBench(const sample::Laboratory &laboratory, double shuntOhms = 0.01) : bench(laboratory)
    {
        using namespace calibration;
        platform::setPace(20);
        must(saveAdapterName(sample::sysPath, "tester0"));
        bench.load();
        m_run.emplace(session());
        rig = must(simulator::CalibrationRig::start({bench.board.get()}, "boards0", shuntOhms));
        session().settings.meter.model = MeterModel::KS34465A;
        session().settings.prompts.retries = 0;
        session().settings.calibrate = {.input = 1,
                                        .task = int(Task::VerifyCalibrateVerify),
                                        .chargeMode = true,
                                        .dischargeMode = true,
                                        .singleChannel = true};
    }
    ~RunBench() { platform::setPace(1); }
    Q_DISABLE_COPY_MOVE(RunBench)

    calibration::Session &session() { return *bench.session; }
    void selectGroup(const QString &channels)
    {
        session().settings.calibrate.singleChannel = false;
        session().settings.calibrate.groupChannels = true;
        user.willAnswer(platform::Button::Ok, channels);
    }
    void start()
    {
        hasEnded = false;
        must(m_run->start([this] { hasEnded = true; }));
    }
    void run()
    {
        start();
        ASSERT_TRUE(eventually([this] { return hasEnded; }, std::chrono::seconds(120)));
    }
    std::optional<bool> passes(calibration::VerifyType type, const calibration::Target &target)
    {
        const calibration::VerifyParam *record = session().verifyData.find(type, target);
        return record ? std::optional(calibration::passes({}, target, *record)) : std::nullopt;
    }
    bool isAnyOn()
    {
        return bench.board->with([](simulator::Board &board) {
            for (int position = 0; position < board.channelCount(); ++position) {
                if (board.channel(position).isMaintained())
                    return true;
            }
            return false;
        });
    }
    bool isTold(const QString &part) const { return !user.seen().filter(part).isEmpty(); }

    CalibrationBench bench;
    Operator user;
    std::unique_ptr<simulator::CalibrationRig> rig;
    bool hasEnded = false;

private:
    std::optional<calibration::CalibrationRun> m_run;
};

} // namespace test
