/*
 * Collects the CAN signals by which the steps of a procedure and its called ones are to end, and
 * shows one message with those that the position's profile lacks. tellUnknownSignals walks the
 * call tree and has unknownSignalsOf go through each file it meets, while signalsOf takes the
 * names from a single end. Nothing is returned and no start is held up: a procedure that can't be
 * read ends the search quietly.
 */
#include "engine/start/procedures/unknownsignals.h"

#include "engine/base/events/safemessage.h"
#include "engine/base/neighbours/devices.h"
#include "engine/start/compiler/kinds.h"
#include "engine/start/procedures/calltree.h"
#include "formats/expression/expression.h"
#include "formats/expression/firstpass.h"
#include "formats/procedure/reader.h"
#include "platform/texts/text.h"

namespace engine::start {
namespace {

// A formula that is asked whether it is ready asks for each of its names.
class SignalNames final : public formats::ItemSource
{
public:
    std::optional<double> valueOf(const formats::Item &) override { return {}; }
    bool hasArrived(const formats::Item &item) override
    {
        if (item.kind == formats::ItemKind::CanSignal)
            found += item.signal;
        // True for each name, so that isReady has no reason to end its round at the first one.
        return true;
    }

    QStringList found;
};

QStringList signalsOf(const records::EndParam &end, const formats::EndParamStr &texts)
{
    if (isCanEnd(end)) {
        const QString fullName = platform::trim(texts.SType);
        return {fullName.isEmpty() ? platform::trimmedText(end.SType) : fullName};
    }
    SignalNames names;
    if (endKindOf(end.SType) == EndKind::UserDefined) {
        // A condition that can't be read adds no names.
        if (const auto formula = formats::ParseFirst(texts.Value, formats::TextKind::EndCondition))
            formats::Expression(*formula).isReady(names);
    }
    return names.found;
}

QStringList unknownSignalsOf(const ProcedureFile &file, int CANpos)
{
    // The file is read again for its full texts, as the rows hold shortened ones. Both are indexed
    // by the same row.
    const auto reader = formats::TReadProcFile::fromBytes(file.content, formats::ProcedureVariant::Engine);
    QStringList found;
    for (size_t row = 1; reader && row < file.rows.size(); ++row) {
        for (size_t end = 0; end < file.rows[row].Ends.size(); ++end) {
            for (const QString &name :
                 signalsOf(file.rows[row].Ends[end], reader->ProcArrayStr[row].Ends[end])) {
                if (neighbours::devices().FindCANDataReq(CANpos, name) < 0)
                    found += QString("Step %1 of %2: %3").arg(row).arg(file.name, name);
            }
        }
    }
    return found;
}

} // namespace

void tellUnknownSignals(const QString &name, const QByteArray &procedure, int CANpos)
{
    const Result<ProcedureFile> root = procedureFrom(name, procedure);
    if (!root)
        return; // the start itself says so
    QStringList found;
    const auto take = [&](const ProcedureFile &file, int row) {
        // One call of unknownSignalsOf covers a whole file, so it is made at row 0 alone;
        // otherwise it would run again for each row.
        if (row == 0)
            found += unknownSignalsOf(file, CANpos);
        return true;
    };
    // If the walk fails, the signals found up to then are still told.
    std::ignore = walkCallTree(*root, take);
    // A procedure that is called from several places can give the same lines more than once.
    found.removeDuplicates();
    if (found.isEmpty())
        return;
    base::ShowSafeMessage(
        QString("These steps never end on their CAN signals, since %1:\n%2")
            .arg(CANpos < 0 ? "no CAN profile was chosen" : "the CAN profile lacks them", found.join(u'\n')));
}

} // namespace engine::start
