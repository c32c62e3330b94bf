/*
 * Feeds the records of a file to the caller's callback until the data ends, and keeps the reader
 * open so that the next call goes on from there. When the reader has become outdated meanwhile, a
 * new one starts from the first record and `begin` tells the caller to drop what it has.
 */
#include "datamgmt/cycles/files/growingfile.h"

#include "datastore/storefiller.h"

namespace datamgmt {
namespace {

constexpr int mostRestarts = 3; // then the next call must see to it

} // namespace

// A header that was still being written is read again too; it is small then.
bool GrowingFile::isOutdated() const
{
    constexpr quint64 smallFile = 1 << 20;
    formats::THeaderData header;
    m_reader->GetHeaderData(header);
    return m_reader->isOutdated() || (!m_hasItems && header.HeaderIndex == 0 && header.Size < smallFile);
}

Result<bool> GrowingFile::readOn(const std::function<void(formats::TReadDataFile &)> &begin,
                                 const std::function<bool(formats::TReadDataFile &)> &take, const GoOn &goOn)
{
    bool isAfresh = !m_reader || isOutdated();
    for (int restarts = 0; restarts <= mostRestarts; ++restarts) {
        if (isAfresh) {
            m_reader = std::make_unique<formats::TReadDataFile>(m_name);
            m_hasItems = false;
            begin(*m_reader);
        }
        bool isCancelled = false;
        // The callback refers to locals of this round, hence it is taken off again once the loop
        // ends.
        m_reader->askWhileReading([&] { return !(isCancelled |= !goOn(m_reader->GetProgress())); });
        while (!isCancelled && take(*m_reader)) {
            m_hasItems = true;
            isCancelled |= !goOn(m_reader->GetProgress());
        }
        m_reader->askWhileReading({});
        if (isCancelled)
            return false;
        m_reader->markEnd();
        if (const Result<void> health = datastore::healthOf(*m_reader, m_name); !health) {
            // Without a reader the next call starts afresh.
            m_reader.reset();
            return failure(health.error());
        }
        isAfresh = m_reader->isOutdated();
        if (!isAfresh)
            break;
    }
    return true;
}

} // namespace datamgmt
