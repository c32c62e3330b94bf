#pragma once

#include "formats/datafile/readdatafile.h"
#include "platform/texts/text.h"
#include "records/channelstate.h"
#include "records/starttest.h"
#include "testing/bench/bench.h"
#include "testing/bench/procedure.h"

namespace test {

enum EndCode {
    StepBegun = 0,
    Report = 1,
    ByStepTime = 129,
    ByCurrent = 132,
    ByVoltage = 133,
    Stopped = 192,
    Finished = 193
};

// Does what the tester program does, through the exports alone.
class Tester : public Bench
{
public:
    using Bench::Bench;

    ~Tester()
    {
        engine->MainTimerEnabled(0);
        engine->CloseLAN();
    }

    void switchOn()
    {
        settings.LogNormalEvents = records::wordTrue;
        ASSERT_NE(engine->InitLAN(adapter, sysPath.toLatin1()), 0);
        initialize();
        engine->LoadPosXX();
        onMainTimer = [this] { tick(); };
        engine->MainTimerEnabled(records::wordTrue);
    }

    std::function<void()> onPolled; // in each tick, before the channels' states follow

    // The program ends while the boards go on, and runs again.
    void restart()
    {
        engine->MainTimerEnabled(0);
        engine->CloseLAN();
        startProgramAnew();
        switchOn();
        engine->InitChanStatDLL();
    }

    static QString procedureFile(const QString &name) { return rootPath + "\\Procedur\\" + name; }

    // What the start dialog would send for the test "Cell" with the procedure "Road.000".
    static records::TStartTestParams dialog()
    {
        records::TStartTestParams params{.subChNr = -1, .Mass = 45};
        platform::setField(params.PName, u"Road.000");
        platform::setField(params.TName, u"Cell");
        return params;
    }

    // Returns when the channels have been loaded and started.
    void submit(const records::TStartTestParams &params)
    {
        engine->StartTestDLL(&params);
        sendStartMessages();
    }

    void start(const std::vector<Step> &steps, const std::vector<int> &channels)
    {
        putProcedure(procedureFile("Road.000"), "From start to record", steps);
        for (const int channel : channels)
            setState(channel, records::ChannelState::Selected);
        submit(dialog());
    }

    bool reaches(int channel, records::ChannelState state)
    {
        return eventually([&] { return stateOf(channel) == state; }, std::chrono::seconds(60));
    }

    static QString dataFile(int channel)
    {
        return sysPath + QString::asprintf("\\Active\\Cell.%03d", channel + 1);
    }

    static std::vector<formats::TTimeData> pointsOf(int channel) { return pointsIn(dataFile(channel)); }

    static std::vector<formats::TTimeData> pointsIn(const QString &path)
    {
        formats::TReadDataFile file(path);
        std::vector<formats::TTimeData> points;
        for (formats::TTimeData point; file.LoadNextTimeData(point) == formats::Delivered;)
            points.push_back(point);
        EXPECT_EQ(file.GetNoBugs(), 0);
        return points;
    }

private:
    void tick()
    {
        engine->MainPollTester(0);
        if (onPolled)
            onPolled();
        if (++m_ticks % 4 == 0) {
            engine->UpdateStat();
            if (startPending)
                engine->NewSentStartMsg();
        }
        if (m_ticks % 40 == 0)
            engine->ManageDataFiles();
    }

    int m_ticks = 0;
};

inline void expectNoGaps(const std::vector<formats::TTimeData> &points)
{
    ASSERT_FALSE(points.empty());
    for (std::size_t index = 0; index < points.size(); ++index)
        ASSERT_EQ(points[index].RecNum, index + 1);
    EXPECT_EQ(points.back().EndCode, Finished);
}

} // namespace test
