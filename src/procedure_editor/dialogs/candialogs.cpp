/*
 * Shows the modal dialogs for a CAN end, a CAN message to send and the CAN limits of a step. Each
 * entry function fills its fields from the caller's value, runs the dialog and writes back only
 * after OK, so that Cancel leaves the caller's value as it was. The message and the limits travel
 * as text, which SendCan and CanLimits parse and build. A signal missing from the loaded names is
 * still offered, and the last message is remembered between calls.
 */
#include "procedure_editor/dialogs/candialogs.h"

#include "platform/texts/numbers.h"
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
    // An empty signal that isn't in the list gives -1 here, not the first name.
    QComboBox *list = choice(name, names, int(names.indexOf(current)));
    list->setMinimumContentsLength(16);
    // The list may be narrower than a long name, so the tip shows it in full and follows the
    // choice. The signal only reports changes, hence the first tip is set by hand.
    list->setToolTip(current);
    QObject::connect(list, &QComboBox::currentTextChanged, list, &QWidget::setToolTip);
    return list;
}

// An empty threshold is allowed, and one of blanks is emptied. Clearing by program doesn't emit
// textEdited, so the check isn't started again by it.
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

// Hexadecimal only behind 0x: who could type letters alone would have his next "10" read as ten.
std::optional<int> numberIn(const QLineEdit *field, int highest)
{
    // Empty when the text is no number or lies outside 0 to highest: with 255 as the highest,
    // "256" gives nothing, not 255.
    const std::optional<int> number = platform::parseInt(field->text());
    return number && *number >= 0 && *number <= highest ? number : std::nullopt;
}

// Edits a copy of the message. The checks before OK cover what is in view, while message() can be
// called after Cancel too and falls back on the original for whatever can't be read.
class TSendCANForm final : public Dialog
{
public:
    TSendCANForm(QWidget *parent, const SendCan &message)
        : Dialog("SendCANForm", "Send CAN Message", parent), m_message(message)
    {
        m_moment =
            new RadioGroup("SendAt", "Send message at", {"Start of step", "End of step"}, message.atEnd);
        m_frame = new RadioGroup("Frame", "Frame", {"Standard", "Extended"}, message.extended);
        add(row({m_moment, m_frame}));
        auto *form = add(new Form, 1);
        m_identifier = form->add("Identifier", textField("Identifier", QString::number(message.identifier)));
        connect(m_frame, &RadioGroup::changed, this, [this] {
            // Going from extended to standard lowers an identifier that no longer fits. An
            // unreadable text compares as smaller than any number, so it stays for check() to
            // refuse.
            if (platform::parseInt(m_identifier->text()) > highestIdentifier())
                m_identifier->setText(QString::number(highestIdentifier()));
        });
        m_length = form->add("Length", spinBox("Length", 0, int(message.data.size()), message.length));
        // There is a field for every byte the message can hold, whatever its length, so m_bytes
        // and data share their indexes.
        for (const int byte : message.data) {
            const QString number = QString::number(m_bytes.size());
            m_bytes << form->add("Byte " + number, textField("Byte" + number, QString::number(byte)));
        }
        const auto showBytes = [this, form](int count) {
            // Rows past the length are hidden, not removed, so their bytes come back when the
            // length grows again.
            for (qsizetype index = 0; index < m_bytes.size(); ++index)
                form->setRowVisible(m_bytes[index], index < count);
        };
        // The spin box got its value before the connection below, so the first state has to be set
        // here.
        showBytes(m_length->value());
        connect(m_length, &QSpinBox::valueChanged, this, showBytes);
        addOkCancel([this] { return check(); });
    }

    // What is no number there stays as it was.
    SendCan message() const
    {
        // The limit for the identifier comes from the frame chosen now, not from that of the
        // original message.
        SendCan entered = {m_moment->current() == 1, m_frame->current() == 1,
                           numberIn(m_identifier, highestIdentifier()).value_or(m_message.identifier),
                           m_length->value(), m_message.data};
        // Goes over hidden bytes as well. With a length of 2, the third field is still read, and
        // an unreadable text there leaves the byte it began with.
        for (qsizetype index = 0; int &byte : entered.data)
            byte = numberIn(m_bytes[index++], highestByte).value_or(byte);
        return entered;
    }

private:
    static constexpr int highestByte = 0xFF;

    int highestIdentifier() const
    {
        return m_frame->current() == 1 ? SendCan::highestExtendedId : SendCan::highestStandardId;
    }

    bool check() const
    {
        const auto isNumber = [](QLineEdit *field, const QString &name, int highest) {
            // The message is built and shown only if the number is missing or out of range, since
            // || stops at a good one.
            return numberIn(field, highest)
                   || refuse(field, QString("%1 must be a whole number from 0 to %2. Hexadecimal ones begin "
                                            "with 0x.")
                                        .arg(name)
                                        .arg(highest));
        };
        if (!isNumber(m_identifier, "The identifier", highestIdentifier()))
            return false;
        // Only the bytes within the length are checked; a bad text in a hidden field must not
        // block OK, as the user couldn't see it.
        for (int index = 0; index < m_length->value(); ++index) {
            if (!isNumber(m_bytes[index], QString("Byte %1").arg(index), highestByte))
                return false;
        }
        return true;
    }

    // Held by value, so that the dialog doesn't depend on the caller's message while it is open.
    const SendCan m_message;
    RadioGroup *m_moment, *m_frame;
    QLineEdit *m_identifier;
    QSpinBox *m_length;
    QList<QLineEdit *> m_bytes;
};

// The widgets for one quantity: two signals and a threshold. It holds only pointers to them, so a
// vector may move or copy it while the widgets stay where they are.
class LimitFields
{
public:
    LimitFields(const QString &quantity, const QStringList &names, const CanLimits::Limit &limit)
        : quantity(quantity)
    {
        const auto list = [&](const QString &direction, const QString &current) {
            // "Not used" goes in front of the signals and stands for an empty name. Its place at 0
            // is what nameIn tests.
            return form->add(direction, signalChoice(quantity + direction, QStringList(notUsed) + names,
                                                     current.isEmpty() ? notUsed : current));
        };
        m_charge = list("Charge", limit.charge);
        m_discharge = list("Discharge", limit.discharge);
        threshold = form->add("Threshold", textField(quantity + "Threshold", limit.threshold));
    }

    CanLimits::Limit limit() const { return {nameIn(m_charge), nameIn(m_discharge), threshold->text()}; }

    bool hasSignal() const { return !nameIn(m_charge).isEmpty() || !nameIn(m_discharge).isEmpty(); }
    // A threshold of 0, or one that is no number, counts as none, so it raises no question.
    bool hasOnlyThreshold() const { return !hasSignal() && typedNumber(threshold->text()).value_or(0) != 0; }

    const QString quantity;
    Form *form = new Form;
    QLineEdit *threshold;

private:
    static QString nameIn(const QComboBox *list)
    {
        // Covers both "Not used" at 0 and a list without a choice at -1.
        return list->currentIndex() > 0 ? list->currentText() : "";
    }

    static constexpr char notUsed[] = "Not used";
    QComboBox *m_charge, *m_discharge;
};

// Asks whoever may have taken a threshold for a limit.
bool mayTake(const std::vector<LimitFields> &fields)
{
    QStringList unlimited;
    for (const LimitFields &each : fields) {
        if (each.hasOnlyThreshold())
            unlimited << u'"' + each.quantity + u'"';
    }
    const bool isLimited = std::ranges::any_of(fields, &LimitFields::hasSignal);
    // With a signal for Current and a threshold of 5 for Voltage alone, the question names
    // "Voltage". If no quantity has a signal, it names none and speaks of the limits as a whole.
    const QString where = isLimited ? " under " + unlimited.join(" and ") : QString();
    // Passes without a question only if there is a signal somewhere and no threshold stands alone.
    // A dialog left wholly empty is therefore asked about too.
    return (isLimited && unlimited.isEmpty())
           || confirmCarefully("No signal is chosen" + where
                               + ", and without one there is no limit. A threshold only says by how much a "
                                 "signal has to change before the limit follows it.\r\n"
                                 "Take this nevertheless?");
}

} // namespace

bool editCanEnd(QWidget *parent, CanEnd &end, bool beginsWithValue)
{
    Dialog dialog("CANfrm", "CAN Bus Interface", parent);
    auto *form = dialog.add(new Form);
    auto *signal =
        form->add("&Signal", signalChoice("Signal", LoadCANnames(systemSettings().TrevikPath), end.signal));
    const QStringList operators = {">=", "<="};
    auto *oper = form->add("O&perator", choice("Operator", operators, int(operators.indexOf(end.oper))));
    auto *value = form->add("&Value", textField("ValueEdit", end.value));
    dialog.addOkCancel();
    if (beginsWithValue)
        beginIn(value);
    if (!runModal(dialog))
        return false;
    // The value is taken as typed; this dialog has no check of its own before OK.
    end = {signal->currentText(), oper->currentText(), value->text()};
    return true;
}

bool editSendCan(QWidget *parent, QString &ProcString)
{
    // Shared by all calls and kept until the program ends. It is used only if the caller's text is
    // blank; otherwise that text replaces it.
    static SendCan message; // a new report starts from the one before
    if (!platform::trim(ProcString).isEmpty())
        message = SendCan::fromText(ProcString);
    TSendCANForm dialog(parent, message);
    const bool accepted = runModal(dialog);
    // Done before the result is looked at, so entries of a cancelled dialog are also what the next
    // new report starts from.
    message = dialog.message();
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
        // The number of rows so far is the index of the one to be added, so it must be read before
        // emplace_back. The row at CanLimits::Power is checked when its field is left, the others
        // at each edit.
        const bool checksWhenLeft = fields.size() == CanLimits::Power;
        const LimitFields &added = fields.emplace_back(quantity, names, limits.limits[fields.size()]);
        dialog.add(group(quantity, added.form));
        // Binds the field's pointer, not the row: the next emplace_back may move the rows and
        // leave `added` dangling. The text that textEdited passes along is ignored by the bound
        // call.
        const auto check = std::bind(checkThreshold, added.threshold);
        if (checksWhenLeft)
            QObject::connect(added.threshold, &QLineEdit::editingFinished, check);
        else
            QObject::connect(added.threshold, &QLineEdit::textEdited, check);
    }
    // Captures the rows by reference, which works because they are complete by now and outlive the
    // modal run.
    dialog.addOkCancel([&] { return mayTake(fields); });
    if (!runModal(dialog))
        return false;
    // Relies on the rows having been added in the order of limits.limits.
    std::ranges::transform(fields, limits.limits.begin(), &LimitFields::limit);
    LimitString = limits.text();
    return true;
}

} // namespace editor
