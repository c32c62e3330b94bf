/*
 * Answers questions about a filled store, mostly by binary search in lists whose record indexes
 * ascend. A change of value or a section holds from its first record until the next entry, so the
 * last entry at or before the record counts. A scope trace belongs to just one record, so there
 * the index must match exactly.
 */
#include "datastore/recordstore.h"

#include "formats/datafile/modecodes.h"

namespace datastore {

double Record::current(bool withSign) const
{
    using namespace formats;
    const bool discharges =
        withSign && (modeClassOf(Mode) == TModeType::D || Mode == mode::acImpedance || code == StepCode::WFD);
    return discharges ? -Current : Current;
}

const QStringList &InputNames::of(Quantity quantity) const
{
    static const QStringList none;
    switch (quantity) {
    case Quantity::AuxInput:
        return auxUnits;
    case Quantity::BatteryField:
    case Quantity::BatteryNumber:
        return smbFields;
    case Quantity::CANSignal:
        return canSignals;
    default:
        return none;
    }
}

bool FileFacts::offersScopeTraces() const
{
    constexpr quint8 boardWithoutTraces = 2;
    return BrdType && *BrdType != boardWithoutTraces;
}

std::optional<double> Series::at(quint32 record) const
{
    // Needs an entry for record 0, or the index would be -1. With changes at 0 and 40, record 39
    // gets the first.
    return valueOf(m_changes[m_changes.countUpTo(record, &Change::record) - 1].bits);
}

std::optional<double> Series::Walk::at(quint32 record)
{
    const SharedList<Change> &changes = m_series->m_changes;
    // Moves only forward: an earlier record would get a later value.
    while (m_change + 1 < changes.size() && changes[m_change + 1].record <= record)
        ++m_change;
    return valueOf(changes[m_change].bits);
}

const RecordStore::Section &RecordStore::sectionOf(quint32 record) const
{
    return sections[sections.countUpTo(record, &Section::firstRecord) - 1];
}

const formats::TScopeTrace *RecordStore::traceOf(quint32 record) const
{
    const qsizetype count = traces.countUpTo(record, &Trace::record);
    return count > 0 && traces[count - 1].record == record ? &traces[count - 1].samples : nullptr;
}

} // namespace datastore
