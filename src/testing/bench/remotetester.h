#pragma once

#include "engine/library/linkedengine.h"
#include "platform/files/inifile.h"
#include "testing/bench/remoteclient.h"
#include "testing/bench/tester.h"

#include <QCryptographicHash>

namespace test {

// A tester whose remote control is under test. Change its settings and users before switchOn().
class RemoteTester : public Tester
{
public:
    explicit RemoteTester(const TesterSetup &setup = {}) : Tester(engine::linkedApi(), setup) {}

    // It answers, but polls no board.
    void openRemoteControl()
    {
        initialize();
        engine->MainTimerEnabled(records::wordTrue);
        engine->MainTimerEnabled(0);
    }

    // With authentication and locked channels. The password is "secret"; the lists count from 0.
    static void addUser(const QByteArray &user, const QString &fullAccess, const QString &readOnly = {})
    {
        const QString path = sysPath + "\\TvkNetSettings.ini";
        platform::IniFile ini = must(platform::IniFile::load(path));
        ini.writeBool(u"General", u"UseAuthentication", true);
        ini.writeBool(u"General", u"LockChannelByUser", true);
        const QString section = "User" + QString::number(ini.sections().size());
        ini.writeString(section, u"UserID", user);
        ini.writeString(section, u"PasswordKey",
                        QCryptographicHash::hash(user.toLower() + "secret", QCryptographicHash::Md5).toHex());
        ini.writeString(section, u"0-based_Full_Access_Chans", fullAccess);
        ini.writeString(section, u"0-based_Read_Only_Chans", readOnly);
        must(ini.save(path));
    }

    // 6/2 or 6/11 with the name block.
    static Packet startWithNames(quint16 subType, quint16 channel, const QByteArray &test,
                                 const QByteArray &procedure)
    {
        return Packet(6, subType, channel)
            .put(8, "\x03")
            .put(10, 1.0f)
            .putNames(59, {test, procedure, "By wire", ""});
    }

    // Each with a current alone, in that range.
    static Packet startDirect(quint16 channel, float current, char mode = 'C', quint8 range = 4)
    {
        return Packet(6, 7, channel).put(8, "Direct").put(33, setPoint(current, mode, range)).put(51, 1.0f);
    }

    static Packet setOutput(quint16 channel, float current, char mode = 'C', quint8 range = 4)
    {
        return Packet(6, 8, channel).put(8, setPoint(current, mode, range));
    }

    // What flows into the simulated cell.
    double amperes(int channel)
    {
        return simulatedBoards[channel / 8]->with(
            [&](simulator::Board &board) { return board.channel(channel % 8).amperes(); });
    }

    bool flows(int channel, double current)
    {
        return eventually([&] { return std::abs(amperes(channel) - current) <= 1e-3 * std::abs(current); });
    }

private:
    static QByteArray setPoint(float current, char mode, quint8 range)
    {
        return platform::bytesOf(std::array{current, -1.0f, -1.0f, 0.0f})
            .toByteArray()
            .append(char(range))
            .append(mode);
    }
};

} // namespace test
