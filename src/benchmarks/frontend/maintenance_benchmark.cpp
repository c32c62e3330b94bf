/*
 * Times the maintenance work that grows with the number of channels: checking rights, refreshing
 * the chamber monitor, storing the channel tables and publishing to the shell. The parts share one
 * laboratory and its state, so the login comes before the rights and the chamber numbers before
 * the monitor.
 */
#include "benchmarks/figures.h"
#include "frontend/maintenance/chambers/evmonitorform.h"
#include "frontend/maintenance/menu/commands.h"
#include "frontend/maintenance/users/rights.h"
#include "frontend/maintenance/users/usersfile.h"
#include "frontend/startup/remote/shelllink.h"
#include "platform/time/datetime.h"
#include "records/position.h"
#include "testing/frontend/laboratory.h"
#include "testing/windows/windows.h"

namespace {

using namespace frontend;

constexpr int channels = 512;

TEST(Maintenance, At512Channels)
{
    test::Laboratory lab({.channels = channels, .temperatures = false});
    lab.setKey(u"Misc_Options", u"Enable_Password", "1");
    lab.bind();
    test::must(AddFirstAdmin("admin", "secret"));
    // Has to be in place before IsAllowed(0) below, during which the form is answered.
    test::onceOpen("LoginForm", [](QWidget &form) {
        test::type(form, "UserNameEdit", "admin");
        test::type(form, "PasswordEdit", "secret");
        test::click(form, "OKBtn");
    });
    RightsOfCommand rights(Right::SuspendResumeReset);
    ASSERT_TRUE(rights.IsAllowed(0));
    // Starts at channel 1, as channel 0 has been asked for already, together with the login.
    const auto sweep = [&] {
        for (int channel = 1; channel < channels; ++channel)
            ASSERT_TRUE(rights.IsAllowed(channel));
    };
    bench::report("rights of 512 channels, after the login's hash", bench::secondsOf(sweep) * 1e3, 1, "ms");

    // Spreads the channels over chambers 1 to 200: channel 199 gets 200, and channel 200 gets 1
    // again.
    for (int channel = 0; channel < channels; ++channel)
        state().positions[channel].EVchamber = quint16(1 + channel % 200);
    EVMonitorForm monitor;
    monitor.show();
    const auto refresh = [&] {
        // New values for each chamber every time, so that no refresh finds the monitor already up
        // to date.
        for (records::TEVChamberStatus &chamber : state().EVChamberStatus) {
            chamber.ActTemp += 1;
            chamber.ReadTime = chamber.ChamberSetTime = platform::now();
        }
        monitor.refresh();
    };
    bench::report("chamber monitor, 512 rows", bench::secondsOf(refresh) * 1e3, 5, "ms");

    bench::report("leaving maintenance, 512 channels",
                  bench::secondsOf([] { test::must(storeChannelTables()); }) * 1e3, 50, "ms");
    bench::report("publishing 512 channels to the shell", bench::secondsOf(PublishAllChannels) * 1e3, 1,
                  "ms");
}

} // namespace
