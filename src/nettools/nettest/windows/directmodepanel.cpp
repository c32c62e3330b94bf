#include "nettools/nettest/windows/directmodepanel.h"

#include "nettools/nettest/protocol/requests.h"
#include "platform/messages.h"
#include "records/remote/commands.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace nettest {
namespace {

constexpr int directLength = 128;
constexpr std::array modes{directCharge, directDischarge, directRest};

std::optional<float> valueOf(const QLineEdit *field)
{
    return typedSingle(field->text());
}

Asked invalidInput()
{
    platform::notify({"Invalid input"});
    return std::nullopt;
}

} // namespace

DirectModePanel::DirectModePanel(RequestButtons &buttons, std::function<int()> channel)
    : QGroupBox("6: Channel commands Direct Mode"), m_channel(std::move(channel))
{
    using namespace widgets;
    auto *first = new Form, *second = new Form, *data = new Form;
    m_current = first->add("Current", new NumberField("CurrentEdit", {}, 0), "A");
    m_voltage = first->add("Voltage", new NumberField("VoltageEdit", {}, 0), "V");
    m_power = first->add("Power", new NumberField("PowerEdit", {}, 0), "W");
    m_power->setToolTip("0 holds the channel at 0 W. -1 leaves the power free.");
    m_resistance = second->add("Resistance", new NumberField("ResistanceEdit", {}, 0), "Ω");
    m_range = second->add("Range", choice("RangeBox", {"Range 1", "Range 2", "Range 3", "Range 4"}, 3));
    m_mode = second->add("Mode", choice("ModeBox", {"Charge", "Discharge", "Rest"}));
    m_dataTime = data->add("Data time", new NumberField("DataTimeEdit"), "s");
    m_dataTime->setText("1.0");
    m_dataVoltage = data->add("Data Voltage", new NumberField("DataVoltageEdit", {}, 0.1), "V");
    m_dataCurrent = data->add("Data Current", new NumberField("DataCurrentEdit", {}, 0.01), "A");
    QWidget *commands =
        buttons.grid(1, {{"Start 7", Request::StartDirectMode, [this](Request) { return start(); }},
                         {"Set 8", Request::SetDirectOutput, [this](Request) { return set(); }}});
    (new QHBoxLayout(this))->addWidget(row({first, stretch, second, stretch, data, stretch, commands}));
}

std::optional<TAsSetOutputDirectMode> DirectModePanel::output() const
{
    const auto current = valueOf(m_current), voltage = valueOf(m_voltage), power = valueOf(m_power);
    if (!current || !voltage || !power)
        return std::nullopt;
    return TAsSetOutputDirectMode{.Current = *current,
                                  .Voltage = *voltage,
                                  .Power = *power,
                                  .CurrentRange = u8(m_range->currentIndex() + 1),
                                  .ChMode = modes.at(m_mode->currentIndex())};
}

Asked DirectModePanel::start() const
{
    const auto name = askTestName();
    if (!name)
        return std::nullopt;
    const auto out = output();
    const auto resistance = valueOf(m_resistance), time = valueOf(m_dataTime), volts = valueOf(m_dataVoltage),
               amperes = valueOf(m_dataCurrent);
    if (!out || !resistance || !time || !volts || !amperes)
        return invalidInput();
    TAsStartDirectMode start{{},          out->Current,      out->Voltage, out->Power,
                             *resistance, out->CurrentRange, out->ChMode,  *time,
                             *volts,      *amperes};
    setText(start.TestName, *name);
    return sizedRequest(Request::StartDirectMode, m_channel(), directLength, echoSize,
                        platform::bytesOf(start));
}

Asked DirectModePanel::set() const
{
    const auto out = output();
    if (!out)
        return invalidInput();
    return sizedRequest(Request::SetDirectOutput, m_channel(), directLength, echoSize,
                        platform::bytesOf(*out));
}

} // namespace nettest
