/*
 * Carries the quick view's settings between state().quickView and System.ini, and turns their
 * fixed scales from volts into raw counts for each trace. Loading and storing both go through
 * forEachKey, so the two use the same keys. The raw scales depend on the channels' voltage limits,
 * so chParms has to be filled before either runs.
 */
#include "frontend/startup/config/quickviewsettings.h"

#include "frontend/startup/config/systemini.h"
#include "frontend/startup/state/state.h"
#include "frontend/startup/values/conversions.h"
#include "frontend/startup/values/leadingnumber.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"

namespace frontend {
namespace {

constexpr QStringView section = u"QuickView";
constexpr int singleDigits = 7;

// A key that is added here is both loaded and stored. The type of the member selects the overload
// of `read` and the form in which it is written.
void forEachKey(QuickViewSettings &quick, const auto &visit)
{
    visit(u"ValueMode", quick.ValueMode);
    visit(u"BackColorMode", quick.BackColorMode);
    visit(u"FixedColor", quick.FixedColor);
    visit(u"VColorHi", quick.VColorHi);
    visit(u"VColorOK", quick.VColorOK);
    visit(u"VColorLo", quick.VColorLo);
    visit(u"VBandHi", quick.VBandHi);
    visit(u"VBandLo", quick.VBandLo);
    visit(u"YRangeMode", quick.YRangeMode);
    visit(u"YFixedScaleV", quick.YFixedScaleV);
    visit(u"YFixedScaleMinV", quick.YFixedScaleMinV);
    visit(u"YFixedScaleMaxV", quick.YFixedScaleMaxV);
    visit(u"XDuration", quick.XDuration);
    visit(u"LockCB", quick.LockCB);
}

void read(const platform::IniFile &ini, QStringView key, int &value)
{
    // The present value serves as the default, so a missing key changes nothing.
    value = ini.readInt(section, key, value);
}

// A file from a machine with a decimal comma means the same.
void read(const platform::IniFile &ini, QStringView key, float &value)
{
    if (ini.hasKey(section, key))
        value = float(numberIn(ini.readString(section, key)));
}

// Expects a channel in chParms for each trace, in the same order.
void scaleTraces()
{
    const QuickViewSettings &quick = state().quickView;
    for (int channel = 0; QuickViewTrace & trace : state().QuickTraces) {
        const records::TVBChParm &parm = state().chParms[channel++];
        const auto set = [&](qint32 &raw, double volts) {
            // With minV -1 and maxV 4, a volt is a fifth of the range. An upper limit of 4 V lies
            // 5 V above minV and gives rawFullScale. ScaleRaw is a height, not a position, so minV
            // is not subtracted from it. If roundTo gives no value, the old one stays.
            raw = platform::roundTo<qint32>(volts / (parm.maxV - parm.minV) * rawFullScale).value_or(raw);
        };
        set(trace.MaxRaw, quick.YFixedScaleMaxV - parm.minV);
        set(trace.MinRaw, quick.YFixedScaleMinV - parm.minV);
        set(trace.ScaleRaw, quick.YFixedScaleV);
    }
}

} // namespace

void releaseLatchedBands()
{
    for (QuickViewTrace &trace : state().QuickTraces)
        trace.LockState = QuickViewTrace::InBand;
}

Result<void> LoadQuickViewData()
{
    return loadSystemIni().map([](const platform::IniFile &ini) {
        // Back to the defaults first, or a key that was removed from the file would keep its last
        // value. If the file can't be loaded, nothing changes.
        state().quickView = {};
        forEachKey(state().quickView, [&](QStringView key, auto &value) { read(ini, key, value); });
        scaleTraces();
        releaseLatchedBands();
    });
}

Result<void> StoreQuickViewData()
{
    // Comes before the write, so the traces follow the new settings even if the file can't be
    // changed.
    scaleTraces();
    return changeSystemIni([](platform::IniFile &ini) {
        forEachKey(state().quickView, [&]<typename Value>(QStringView key, Value value) {
            if constexpr (std::is_integral_v<Value>)
                ini.writeInt(section, key, value);
            else
                ini.writeString(section, key, platform::formatGeneral(value, singleDigits));
        });
    });
}

} // namespace frontend
