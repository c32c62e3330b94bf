#pragma once

#include "engine/start/compiler/compiler.h"
#include "engine/start/procedures/calltree.h"
#include "platform/bytes.h"
#include "records/dataheader.h"
#include "records/numbers.h"

namespace engine::start {

// A header and what it points to, built in memory for the place in the file where it will stand.
class Section
{
public:
    Section(records::FilePointer place, const records::HeaderType &start) : header(start), m_place(place) {}

    bool isFirst() const { return m_place == 1; }
    QByteArray bytes() const { return platform::bytesOf(header).toByteArray() + m_body; }

    records::FilePointer position() const
    {
        return records::FilePointer(m_place + qsizetype(sizeof header) + m_body.size());
    }

    records::FilePointer add(QByteArrayView bytes)
    {
        const records::FilePointer pointer = position();
        m_body.append(bytes);
        return pointer;
    }

    template<typename From, typename To>
    records::FilePointer addPacked(void (*pack)(const From &, To &), const From &record)
    {
        To packed{};
        pack(record, packed);
        return add(platform::bytesOf(packed));
    }

    records::HeaderType header;

private:
    records::FilePointer m_place;
    QByteArray m_body;
};

// Adds everything between the header and the start record, in the order of the format.
void fillSection(Section &section, int channel, const ProcedureFile &source,
                 const CompiledProcedure &compiled);

} // namespace engine::start
