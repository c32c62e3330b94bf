#include "engine/calibration/runs/dspicrun.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/state/arrays.h"
#include "engine/base/state/channelnumbers.h"
#include "engine/base/state/channelstate.h"
#include "engine/base/state/shared.h"
#include "engine/devices/r950/neutralvalues.h"
#include "engine/link/readings/conversions.h"
#include "engine/link/vocabulary.h"
#include "engine/link/wire/boardtable.h"
#include "engine/start/board/calibration.h"
#include "engine/start/request/request.h"
#include "formats/procedure/writer.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"
#include "records/channel.h"
#include "records/position.h"

namespace engine::calibration {
namespace {

using namespace std::chrono_literals;
using base::shared;
using platform::formatMask;
using records::ChannelState;

constexpr char ProcName[] = "dsPIC_cal_proc.000";
constexpr int restSeconds = 10;

Result<void> WriteCalProcedure(double LimitV, double LimitT)
{
    constexpr char noMode[] = "        ";
    const auto step = [](const char *type, const char *mode, const QString &seconds, const char *next) {
        formats::StepParamStr row{
            .SType = type, .Mode = mode, .Range = '4', .Option1 = 'N', .Option2 = 'N', .Option3 = 'N'};
        row.Ends[0] = {.SType = "StepTime", .Oper = " = ", .Value = "00:00:" + seconds, .Step = next};
        return row;
    };
    formats::TWriteXMLProcFile file(shared().paths.ProcPath + '\\' + ProcName);
    std::tie(file.WBV1, file.WBV2, file.WBV3, file.WBV4, file.WBVer) = std::tuple(1, 5, 5793, 45863, 11);
    std::vector<formats::StepParamStr> &rows = file.ProcArrayStr;
    rows[1] = step("  Rest  ", noMode, QString::number(restSeconds), "002");
    rows[2] = step(" Charge ", "Current ", formatMask(u"00.00", LimitT), "003");
    rows[2].Value = "10";
    rows[2].Limit[0] = {"Voltage ", formatMask(u"0.000", LimitV)};
    rows[3] = {.SType = "  End   ", .Mode = noMode};
    return file.WriteDeactive();
}

QString dataFileOf(int channel)
{
    return platform::trimmedText(shared().positions[channel].DataFileName);
}

QString difference(int number, metrology::Point point)
{
    return QString("X%1-Y%1=%2-%3=%4").arg(number).arg(point.x).arg(point.y).arg(point.x - point.y);
}

} // namespace

DsPicRun::DsPicRun(Station &station, CalSheet &sheet, AuxProcessor &processor, CalRequest request,
                   std::function<void(const QString &)> verified)
    : CalibrationRun(station, sheet, processor, std::move(request)), m_verified(std::move(verified))
{
    using platform::Button;
    if (calibrates()) {
        then([this] { neutralize(); });
        pause(100ms);
        then([this] { start::SendDefaultCalTable(channel()); });
    }
    then([this] {
        if (platform::ask({"Is the voltage calibration up to date?",
                           {},
                           platform::Severity::Question,
                           {Button::Yes, Button::No}})
            != Button::Yes)
            end("Calibration aborted");
    });
    measure(m_low, m_request.percents[0]);
    measure(m_high, m_request.percents[1]);
    then([this] { finish(); });
}

void DsPicRun::neutralize()
{
    if (!m_processor.fetchAdjust() && !m_processor.fetchAdjust()) // a datagram may be lost
        return refuse("Failed to get existing dsPIC cal");
    const auto kept = devices::KeepAuxAdjust(link::boardNumberOf(channel()), *m_processor.adjust);
    if (!kept)
        return abort(kept.error());
    m_kept = m_processor.calibrated = *kept;
    const auto neutral = devices::neutralAuxAdjust(*kept);
    if (!m_processor.setAdjust(neutral) && !m_processor.setAdjust(neutral))
        refuse("Failed to set dsPIC");
}

void DsPicRun::measure(metrology::Point &point, double percent)
{
    then([this, percent] {
        m_station.prompts.askValue(QString("Please set the %1 voltage to approx. ")
                                       .arg(calibrates() ? "calibration" : "verification"),
                                   formatMask(u"0", voltageAt(percent)));
        m_station.readings.ResetReadings();
    });
    until([this] { return m_station.prompts.value().has_value(); });
    awaitIdleChannel();
    then([this, &point] {
        if (!m_processor.fetchReadings() && !m_processor.fetchReadings())
            return abort("Failed to get dsPIC");
        point.y = m_processor.readings->Battery_Vsense;
        if (const Result<void> started = StartIt(link::ChannelVoltage(channel(), shared().status[channel()]));
            !started)
            abort(started.error());
    });
    until([this, &point] { return followProcedure(point); });
}

Result<void> DsPicRun::StartIt(double LimitV)
{
    constexpr int spareSeconds = 2;
    const double tick = link::ChannelTickSeconds(channel());
    const double LimitT = 1 + shared().chParms[channel()].chg.LowCurrentCtrlDelay * tick;
    const records::VBPositionData &position = shared().positions[channel()];
    if (position.Stat != ChannelState::Available)
        return failure(QString("Channel %1 is not Available.").arg(base::shownNumber(channel())));
    return WriteCalProcedure(LimitV, LimitT).and_then([&]() -> Result<void> {
        base::deselectChannels();
        base::publishState(channel(), ChannelState::Selected);
        // This is the one test that may start on it.
        base::arrays().underMaintenance.erase(channel());
        start::StartTestOnChannels({.PName = ProcName, .TName = "Random"});
        base::arrays().underMaintenance.insert(channel());
        if (position.Stat == ChannelState::Selected) {
            base::publishState(channel(), ChannelState::Available);
            return failure("The measuring procedure could not be started.");
        }
        m_dataFile = dataFileOf(channel());
        m_expectedTicks = platform::roundTo<int>((LimitT + restSeconds + spareSeconds) / tick).value_or(0);
        return {};
    });
}

bool DsPicRun::followProcedure(metrology::Point &point)
{
    using enum ChannelState;
    constexpr quint16 highestIdleWord = 2048;
    constexpr int chargeStep = 1;
    const records::VBchInfoType &status = shared().status[channel()];
    const auto &readings = m_processor.readings;
    if (link::modeOf(status) == link::Mode::Charge && status.Step == chargeStep && readings
        && readings->DAC2_5608 > highestIdleWord)
        point.x = readings->DAC2_5608;

    const ChannelState state = shared().positions[channel()].Stat;
    if (link::isOneOf(state, Start, Starting, Active)) {
        m_station.prompts.showProcedureProgress(int(std::clamp<qint64>(status.test_time, 0, m_expectedTicks)),
                                                m_expectedTicks);
        return false;
    }
    m_station.prompts.hide();
    if (!StopIt() || state != Completed)
        end("Fail");
    return true;
}

// False when its procedure has been taken off the channel by somebody else.
bool DsPicRun::StopIt()
{
    const bool isOwn = std::exchange(m_dataFile, {}) == dataFileOf(channel());
    if (isOwn)
        ResetChan(channel());
    return isOwn;
}

void DsPicRun::finish()
{
    if (!calibrates()) {
        m_verified(difference(1, m_low) + "; " + difference(2, m_high));
        return end("Done");
    }
    const std::optional<metrology::Line> vsense = metrology::vsenseFit(m_low, m_high);
    if (!vsense || m_low.x == 0 || m_high.x == 0)
        return abort("The processor did not give two different points.");
    m_sheet.newValues[CalRow::vsense] = formatMask(u"0", std::nearbyint(vsense->slope));
    m_sheet.newValues[CalRow::vsense + 1] = formatMask(u"0", std::nearbyint(vsense->offset));
    end("Done");
}

void DsPicRun::windUp()
{
    if (!m_dataFile.isEmpty())
        StopIt();
    if (!m_kept)
        return;
    const int board = link::boardNumberOf(channel());
    if (m_processor.setAdjust(*m_kept) || m_processor.setAdjust(*m_kept)) {
        devices::ForgetAuxAdjust(board);
    } else {
        devices::ReturnAuxAdjustLater(board);
        base::ShowSafeMessage(
            QString("The processor of channel %1 did not take its calibration back. It gets %2 "
                    "as soon as it answers, and the event log tells of that.")
                .arg(base::shownNumber(channel()))
                .arg(AuxProcessor::textsOf(*m_kept).join(", ")));
    }
    SendCal(channel());
}

} // namespace engine::calibration
