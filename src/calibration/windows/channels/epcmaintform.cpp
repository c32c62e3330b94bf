/*
 * Lets a user edit four scale numbers of the channel that was current when the dialog opened, and
 * store them in that channel's record or in those of all channels. One table ties each field's
 * name and label to a record member, and both the constructor and save() walk it. Starting and
 * stopping are signals alone; the dialog drives no hardware itself.
 */
#include "calibration/windows/channels/epcmaintform.h"

#include "calibration/windows/messages.h"
#include "platform/texts/numbers.h"
#include "records/channel.h"
#include "records/memberaccess.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace calibration {
namespace {

struct Field {
    const char *name, *label;
    float records::ExtParam::*value;
};
// The position in this table is also the position in m_fields and in save()'s numbers, so a fifth
// entry needs a larger m_fields too.
constexpr std::array<Field, 4> fields{{{"ISlopeEdit", "I &slope:", &records::ExtParam::eccslope},
                                       {"IOffsetEdit", "I &offset:", &records::ExtParam::eccoffset},
                                       {"VSlopeEdit", "&V slope:", &records::ExtParam::EPCslope},
                                       {"VOffsetEdit", "V o&ffset:", &records::ExtParam::EPCoffset}}};

} // namespace

TEPCmaintForm::TEPCmaintForm(Session &session, QWidget *parent)
    : Dialog("TEPCmaintForm",
             QString("EPC Maintenance, channel %1").arg(session.tester.shownNumber(session.channel)), parent),
      m_session(session),
      m_channel(session.channel),
      m_volts(widgets::textField("EPCValueEdit", "0"))
{
    auto *form = add(new widgets::Form);
    const records::ExtParam &ext = session.tester.ExtParams[m_channel];
    for (std::size_t index = 0; index < fields.size(); ++index) {
        const float value = readField(ext, fields[index].value);
        m_fields[index] = form->add(
            fields[index].label,
            widgets::textField(fields[index].name, platform::localized(platform::formatGeneral(value, 7))));
    }
    form->add("&ECC:", m_volts, "V");
    addButton("StartBtn", "Star&t", [this] {
        if (const auto volts = numberIn(m_volts->text()))
            Q_EMIT started(*volts);
        else
            warn("Invalid Value, please try again.");
    });
    addButton("StopBtn", "Sto&p", [this] { Q_EMIT stopped(); });
    // A record range is a first channel and a count: {5, 1} is channel 5 alone, {0, 8} the first
    // eight.
    addButton("SaveBtn", "S&ave", [this] { save({m_channel, 1}); });
    addButton("CopyBtn", "Copy to a&ll", [this] {
        if (platform::confirmCarefully("Are you sure you want to copy these values to all channels?"))
            save({0, m_session.tester.channelCount()});
    });
    setEscapeButton(addButton(
        "CloseBtn", "&Close", [this] { close(); }, QDialogButtonBox::RejectRole));
}

void TEPCmaintForm::save(formats::RecordRange channels)
{
    // The four texts are read before a record is touched, so one bad text leaves the records as
    // they were.
    std::array<double, fields.size()> values{};
    for (std::size_t index = 0; index < fields.size(); ++index) {
        const auto value = numberIn(m_fields[index]->text());
        if (!value || !std::isfinite(*value))
            return warn(m_fields[index]->text() + " is not a valid input value.");
        values[index] = *value;
    }
    // A channel that may hold a test is passed over: the loop's condition fails before its first
    // member is written.
    const auto saved = m_session.tester.ExtParams.change(channels, [&](int channel, records::ExtParam &ext) {
        for (std::size_t index = 0; index < fields.size() && !m_session.tester.mayHoldTest(channel); ++index)
            writeField(ext, fields[index].value, float(values[index]));
    });
    if (saved)
        inform(channels.count == 1 ? "Channel saved" : "Channels saved");
    else
        complain(saved.error());
}

} // namespace calibration
