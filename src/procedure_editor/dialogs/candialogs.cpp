#include "procedure_editor/dialogs/candialogs.h"

#include "platform/texts/text.h"
#include "procedure_editor/core/config/systemsettings.h"
#include "procedure_editor/dialogs/refuse.h"
#include "procedure_editor/editing/texts/cantexts.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"
#include "widgets/windows/dialog.h"

using namespace widgets;

namespace editor {
namespace {

// A signal that the step names stays on offer when its profile is away, so that OK doesn't drop it.
QComboBox *signalChoice(const QString &name, QStringList names, const QString &current)
{
    if (!current.isEmpty() && !names.contains(current))
        names << current;
    QComboBox *list = choice(name, names, int(names.indexOf(current)));
    list->setMinimumContentsLength(16);
    list->setToolTip(current);
    QObject::connect(list, &QComboBox::currentTextChanged, list, &QWidget::setToolTip);
    return list;
}

void checkThreshold(QLineEdit *field)
{
    if (platform::trim(field->text()).isEmpty())
        return field->clear();
    const std::optional<double> amount = typedNumber(field->text());
    if (!amount || *amount < 0) {
        const QSignalBlocker once(field); // the box takes the focus, which finishes the editing again
        refuse(field, amount ? "Only positive values allowed." : "Invalid entry.");
    }
}

class LimitFields
{
public:
    LimitFields(const QString &quantity, const QStringList &names, const CanLimits::Limit &limit)
    {
        const auto list = [&](const QString &direction, const QString &current) {
            return form->add(direction, signalChoice(quantity + direction, QStringList(notUsed) + names,
                                                     current.isEmpty() ? notUsed : current));
        };
        m_charge = list("Charge", limit.charge);
        m_discharge = list("Discharge", limit.discharge);
        threshold = form->add("Threshold", textField(quantity + "Threshold", limit.threshold));
    }

    CanLimits::Limit limit() const { return {nameIn(m_charge), nameIn(m_discharge), threshold->text()}; }

    Form *form = new Form;
    QLineEdit *threshold;

private:
    static QString nameIn(const QComboBox *list)
    {
        return list->currentIndex() > 0 ? list->currentText() : "";
    }

    static constexpr char notUsed[] = "Not used";
    QComboBox *m_charge, *m_discharge;
};

} // namespace

bool editCanEnd(QWidget *parent, CanEnd &end)
{
    Dialog dialog("CANfrm", "CAN Bus Interface", parent);
    auto *form = dialog.add(new Form);
    auto *signal =
        form->add("&Signal", signalChoice("Signal", LoadCANnames(systemSettings().TrevikPath), end.signal));
    const QStringList operators = {">=", "<="};
    auto *oper = form->add("O&perator", choice("Operator", operators, int(operators.indexOf(end.oper))));
    auto *value = form->add("&Value", textField("ValueEdit", end.value));
    dialog.addOkCancel();
    if (!runModal(dialog))
        return false;
    end = {signal->currentText(), oper->currentText(), value->text()};
    return true;
}

bool editSendCan(QWidget *parent, QString &ProcString)
{
    static SendCan message; // a new report starts from the one before
    if (!platform::trim(ProcString).isEmpty())
        message = SendCan::fromText(ProcString);

    Dialog dialog("SendCANForm", "Send CAN Message", parent);
    auto *moment =
        new RadioGroup("SendAt", "Send message at", {"Start of step", "End of step"}, message.atEnd);
    auto *frame = new RadioGroup("Frame", "Frame", {"Standard", "Extended"}, message.extended);
    dialog.add(row({moment, frame}));
    auto *form = dialog.add(new Form, 1);
    const auto highest = [](bool extended) {
        return extended ? SendCan::highestExtendedId : SendCan::highestStandardId;
    };
    auto *identifier =
        form->add("Identifier", spinBox("Identifier", 0, highest(message.extended), message.identifier));
    QObject::connect(frame, &RadioGroup::changed, [&](int index) { identifier->setMaximum(highest(index)); });
    auto *length = form->add("Length", spinBox("Length", 0, int(message.data.size()), message.length));
    QList<QSpinBox *> bytes;
    for (const int byte : message.data) {
        const QString number = QString::number(bytes.size());
        bytes << form->add("Byte " + number, spinBox("Byte" + number, 0, 0xFF, byte));
    }
    const auto showBytes = [&](int count) {
        for (qsizetype index = 0; index < bytes.size(); ++index)
            form->setRowVisible(bytes[index], index < count);
    };
    showBytes(length->value());
    QObject::connect(length, &QSpinBox::valueChanged, showBytes);
    dialog.addOkCancel();

    const bool accepted = runModal(dialog);
    message = {moment->current() == 1, frame->current() == 1, identifier->value(), length->value()};
    std::ranges::transform(bytes, message.data.begin(), &QSpinBox::value);
    if (accepted)
        ProcString = message.text();
    return accepted;
}

bool editCanLimits(QWidget *parent, QString &LimitString)
{
    CanLimits limits = CanLimits::fromText(LimitString);
    const QStringList names = LoadCANnames(systemSettings().TrevikPath);
    Dialog dialog("CANLimitForm", "CAN Limits", parent);
    std::vector<LimitFields> fields;
    for (const char *quantity : {"Current", "Voltage", "Power"}) {
        const bool checksWhenLeft = fields.size() == CanLimits::Power;
        const LimitFields &added = fields.emplace_back(quantity, names, limits.limits[fields.size()]);
        dialog.add(group(quantity, added.form));
        const auto check = std::bind(checkThreshold, added.threshold);
        if (checksWhenLeft)
            QObject::connect(added.threshold, &QLineEdit::editingFinished, check);
        else
            QObject::connect(added.threshold, &QLineEdit::textEdited, check);
    }
    dialog.addOkCancel();
    if (!runModal(dialog))
        return false;
    std::ranges::transform(fields, limits.limits.begin(), &LimitFields::limit);
    LimitString = limits.text();
    return true;
}

} // namespace editor
