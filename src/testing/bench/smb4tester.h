#pragma once

#include "engine/api/devices.h"
#include "engine/devices/smb4/setup/assignment.h"
#include "engine/devices/smb4/smb4link.h"
#include "engine/library/linkedengine.h"
#include "records/position.h"
#include "simulator/smb4/server.h"
#include "testing/bench/tester.h"

#include <QTimer>

namespace test {

// A tester with SMB4 servers, linked with the engine. Channel n is wired to position n of the first one.
class Smb4Tester : public Tester
{
public:
    static constexpr int battery = 0x16, voltage = 0x09, stateOfCharge = 0x0D;

    explicit Smb4Tester(int serverCount = 1) : Tester(engine::linkedApi())
    {
        settings.SMB4_Boards = qint16(serverCount);
        addBoard();
        for (int number = 0; number < serverCount; ++number)
            servers.push_back(must(simulator::SimulatedSmb4Server::start(number)));
    }

    ~Smb4Tester() { CloseSMB4(); }

    void switchOn()
    {
        Tester::switchOn();
        for (quint8 channel = 0; channel < positions.size(); ++channel) {
            positions[channel].SMBbrd = 1;
            positions[channel].SMBpos = channel;
        }
        VBInitComplete();
        m_timer.callOnTimeout(UpdateTimer);
        m_timer.start(100);
    }

    static engine::devices::smb4::PositionDraft draftWith(std::initializer_list<int> registers)
    {
        engine::devices::smb4::PositionDraft draft{.busVoltage = "5", .fields = {}};
        for (const int reg : registers)
            draft.fields.push_back(
                {"0x16", QString::number(reg, 16), "2", "Word", "0xFFFE", "Field", "Unsigned"});
        return draft;
    }

    // Returns when a position of the first server reads the registers.
    static void scan(int position, std::initializer_list<int> registers = {voltage, stateOfCharge})
    {
        must(engine::devices::smb4::SavePos({0, position}, draftWith(registers)));
        ASSERT_TRUE(eventually([&] { return word(position, *registers.begin()).has_value(); }));
    }

    static std::optional<quint16> word(int position, int reg)
    {
        return engine::devices::smb4::GetSMB4WordVal(0, position, battery, reg);
    }

    template<typename Use>
    auto withBattery(int position, Use use)
    {
        return servers[0]->with(
            [&](simulator::Smb4Server &server) { return use(server.positions[position]); });
    }

    bool isTold(const QString &words) const
    {
        return eventually([&] { return !user.seen().filter(words).isEmpty(); });
    }

    std::vector<std::unique_ptr<simulator::SimulatedSmb4Server>> servers;

private:
    QTimer m_timer;
};

} // namespace test
