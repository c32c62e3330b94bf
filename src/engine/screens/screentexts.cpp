#include "engine/screens/screentexts.h"

#include "engine/base/neighbours/instruments.h"
#include "engine/base/state/availability.h"
#include "engine/base/state/shared.h"
#include "platform/texts/numbers.h"
#include "platform/texts/text.h"

#include <QDateTime>

using records::ChannelState;

namespace engine::screens {
namespace {

constexpr records::Color black = 0x000000, red = 0x0000FF, green = 0x00FF00, yellow = 0x00FFFF,
                         lightBlue = 0xFFFF80, brown = 0x0040C0, pink = 0xFF80FF;

struct ModeLook {
    int mode = 0;
    const char *text = "";
    std::optional<records::Color> backColor;
};

constexpr ModeLook modeLooks[] = {
    {1, "Charge", green},
    {19, "Charge", green},
    {23, "Charge", green},
    {2, "Discharge", lightBlue},
    {20, "Discharge", lightBlue},
    {24, "Discharge", lightBlue},
    {4, "Rest", yellow},
    {5, "Pause", {}},
    {8, "ECC/ELC", brown},
    {9, "ECC/ELC", brown},
    {22, "", pink},
    {26, "FRA", {}},
    {31, "Complete", {}},
};

ModeLook modeLook(quint8 modeByte)
{
    const auto *found = std::ranges::find(modeLooks, modeByte & records::modeCodeMask, &ModeLook::mode);
    return found == std::end(modeLooks) ? ModeLook{} : *found;
}

StateField fieldOf(ChannelState state)
{
    const link::StateLook look = link::stateLook(state);
    return {look.name.toString(), look.textColor, look.backColor};
}

StateField analyzerLook(StateField look, int queueState)
{
    enum { Queued = 1, Running, Suspended, Complete, Problem };
    const auto renamed = [](const StateField &like, const char *name) {
        return StateField{name, like.textColor, like.backColor};
    };
    switch (queueState) {
    case Queued:
        return renamed(look, "FRA in Q");
    case Running:
        return renamed(look, "FRA Run");
    case Suspended:
        return renamed(fieldOf(ChannelState::Suspended), "FRA Susp");
    case Complete:
        return renamed(look, "FRA Cmpl");
    case Problem:
        return {"FRA Prbl", black, red};
    }
    return queueState < 0 ? look : StateField{QString("FRA %1?").arg(queueState), black, red};
}

QString numberText(float value, int digits, bool scientific)
{
    if (!std::isfinite(value))
        return platform::formatGeneral(value);
    if (scientific)
        return platform::formatMask(QString("0." + QString(digits - 1, u'0') + "E+0"), value);
    const double size = std::abs(value);
    const int exponent = value == 0 ? 0 : int(std::log10(size));
    return platform::formatFixed(value, std::max(digits - exponent - (size < 1 ? 0 : 1), 0));
}

} // namespace

StateField StateTextAndColours(int channel, quint8 modeByte)
{
    const ChannelState state = base::stateOf(channel);
    StateField look = fieldOf(state);
    if (state == ChannelState::EDA)
        return analyzerLook(look, neighbours::instruments().FRATestChanStat(channel));
    if (state == ChannelState::Active)
        look.backColor = modeLook(modeByte).backColor.value_or(look.backColor);
    return look;
}

QString stepModeText(quint8 modeByte)
{
    return modeLook(modeByte).text;
}

QString FormatReading(ReadingFormat format, float value, int digits)
{
    const QString number = numberText(format.milli ? value * 1000 : value, digits, format.scientific);
    return format.suffix ? number + (format.milli ? " m" : " ") : number;
}

QString durationText(double seconds)
{
    constexpr qint64 msPerDay = 86'400'000;
    const qint64 ms = std::max<qint64>(platform::roundTo(seconds * 1000).value_or(0), 0);
    const QTime time = QTime::fromMSecsSinceStartOfDay(int(ms % msPerDay));
    return QString::number(ms / msPerDay) + "d " + time.toString(Qt::ISODate);
}

void StoreFixedText(records::ScreenText &field, QStringView text)
{
    platform::setField(field, text, u'\0');
}

} // namespace engine::screens
