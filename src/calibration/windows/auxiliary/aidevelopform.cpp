#include "calibration/windows/auxiliary/aidevelopform.h"

#include "calibration/core/auxiliary/auxinputs.h"
#include "calibration/core/settings/settings.h"
#include "calibration/windows/messages.h"
#include "platform/texts/numbers.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

namespace calibration {
namespace {

using records::AiParam;

enum Field { Slope, Offset, CalHigh, CalLow, ConstB, ConstC };
constexpr std::pair<const char *, const char *> fields[] = {
    {"SlopeEdit", "&Slope:"},    {"OffsetEdit", "&Offset:"},     {"CalHighEdit", "Cal &high:"},
    {"CalLowEdit", "Cal &low:"}, {"ConstBEdit", "Constant &B:"}, {"ConstCEdit", "Constant &C:"}};
using Values = std::array<double, std::size(fields)>;

Values valuesOf(const AiParam &input)
{
    const CalLimits limits = calLimitsOf(input);
    return {input.Cal.slope,       input.Cal.offset,     double(limits.CalHigh),
            double(limits.CalLow), double(input.ConstB), double(input.ConstC)};
}

// Nothing when the record can't hold them.
std::optional<AiParam> withValues(AiParam input, const Values &values)
{
    const auto high = platform::roundTo<qint16>(values[CalHigh]),
               low = platform::roundTo<qint16>(values[CalLow]);
    const auto constB = platform::roundTo<qint32>(values[ConstB]);
    const auto constC = platform::roundTo<qint16>(values[ConstC]);
    input.Cal = {float(values[Slope]), float(values[Offset])};
    if (!high || !low || !constB || !constC || !std::isfinite(input.Cal.slope)
        || !std::isfinite(input.Cal.offset))
        return std::nullopt;
    setCalLimits(input, {*high, *low});
    input.ConstB = *constB;
    input.ConstC = *constC;
    return input;
}

} // namespace

TAiDevelopForm::TAiDevelopForm(QWidget *parent) : Dialog("TAiDevelopForm", "Auxiliary Development", parent)
{
    auto *form = add(new widgets::Form);
    for (const auto &[name, label] : fields)
        m_fields.push_back(form->add(label, widgets::textField(name)));
    setEnterButton(addButton("SetBtn", "S&et", [this] { store(); }));
    setEscapeButton(addButton(
        "CloseBtn", "Close", [this] { close(); }, QDialogButtonBox::RejectRole));
}

void TAiDevelopForm::showInput(int number, const AiParam &input)
{
    setWindowTitle(QString("Auxiliary Development: position %1").arg(number));
    m_input = input;
    const Values values = valuesOf(input);
    for (std::size_t index = 0; index < values.size(); ++index)
        m_fields[index]->setText(platform::localized(platform::formatGeneral(values[index], 7)));
}

void TAiDevelopForm::store()
{
    Values values = valuesOf(m_input);
    for (std::size_t index = 0; index < values.size(); ++index) {
        if (!m_fields[index]->isModified())
            continue; // it shows fewer digits than the value has
        const auto value = numberIn(m_fields[index]->text());
        if (!value)
            return complain(m_fields[index]->text() + " is not a valid input value.");
        values[index] = *value;
    }
    if (const auto input = withValues(m_input, values))
        Q_EMIT typed(*input);
    else
        complain("A value is too large for its field.");
}

} // namespace calibration
