/*
 * Reads the plausible range of slopes and offsets from the system settings, and words the message
 * about constants outside it.
 */
#include "metrology/constantlimits.h"

#include "platform/texts/numbers.h"

namespace metrology {

ConstantLimits constantLimitsIn(const platform::IniFile &systemIni)
{
    ConstantLimits limits;
    // A 0 stands for what was never set.
    const auto read = [&](QStringView key, auto &value) {
        // A decimal comma is accepted, so "1,3" reads as 1.3. A missing, unreadable or zero entry
        // keeps the default, which means that a limit of 0 cannot be set.
        const auto stored =
            platform::parseFloat(systemIni.readString(u"Misc_Options", key).replace(u',', u'.'));
        if (stored.value_or(0) != 0)
            value = std::remove_reference_t<decltype(value)>(*stored);
    };
    read(u"Min_Slope", limits.SlopeMin);
    read(u"Max_Slope", limits.SlopeMax);
    read(u"Min_Offset", limits.OffMin);
    read(u"Max_Offset", limits.OffMax);
    return limits;
}

QString beyondLimitsText(const QStringList &constants)
{
    return "These lie beyond the limits in System.ini, as after a mistyped reading:\n" + constants.join('\n');
}

} // namespace metrology
