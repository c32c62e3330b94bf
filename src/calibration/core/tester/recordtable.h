#pragma once

#include "formats/config/recordfile.h"
#include "platform/checked.h"
#include "platform/files/files.h"

#include <functional>

namespace calibration {

// A file of packed records and its table in memory, which always holds what the file holds. A file that
// couldn't be read is never written: its records are somebody's calibrations.
template<typename T>
class RecordTable
{
public:
    using DefaultOf = std::function<T(int index)>;

    // What the file lacks has default values, in memory only. A failure says what is wrong, also that a file
    // is missing or too short.
    Result<void> load(const QString &path, int count, const DefaultOf &defaultOf)
    {
        m_path = path;
        m_fault.clear();
        m_records.clear();
        for (int index = 0; index < count; ++index)
            m_records.push_back(defaultOf(index));
        const bool isMissing = platform::isMissing(path);
        const auto stored = formats::readRecordBytes(path, sizeof(T), count);
        if (!stored) {
            m_fault = stored.error();
            return failure(m_fault);
        }
        const int whole = int(stored->size() / qsizetype(sizeof(T)));
        for (int index = 0; index < whole; ++index)
            m_records[index] = platform::valueAt<T>(*stored, index * qsizetype(sizeof(T)));
        m_storedCount = whole;
        if (isMissing && count > 0)
            return failure(path + " is missing.");
        if (whole < count)
            return failure(QString("%1 has only %2 of %3 records.").arg(path).arg(whole).arg(count));
        return {};
    }

    // In memory only, like the defaults. Calls `amend(records, count)` with the number of those in the file.
    void amend(const auto &amend) { amend(m_records, m_storedCount); }

    int count() const { return m_records.count(); }
    bool has(int index) const { return m_records.has(index); }
    const T &operator[](int index) const { return m_records[index]; }

    bool canBeWritten() const { return m_fault.isEmpty(); }
    Result<void> checkReadable() const { return canBeWritten() ? Result<void>() : refusal(); }

    // Changes records in memory and in the file, or neither.
    Result<void> change(formats::RecordRange range, const std::function<void(int index, T &)> &change)
    {
        if (!canBeWritten())
            return refusal();
        platform::Array<T> changed = m_records;
        for (int index = range.first; index < range.first + range.count; ++index)
            change(index, changed[index]);
        // With those that a short file lacks, or they would be zeros from now on.
        const int first = std::min(range.first, m_storedCount);
        const int end = range.first + range.count;
        return formats::updateRecords<T>(
                   m_path, {first, end - first}, [&](int index, T &stored) { stored = changed[index]; },
                   [](const platform::File &file) { std::ignore = file.sync(); })
            .map([&] {
                m_records = std::move(changed);
                m_storedCount = std::max(m_storedCount, end);
            });
    }
    Result<void> change(int index, const std::function<void(T &)> &change)
    {
        return this->change({index, 1}, [&](int, T &record) { change(record); });
    }

    const platform::Array<T> &all() const { return m_records; }
    // For another number of records.
    Result<void> replaceAll(const platform::Array<T> &records)
    {
        if (!canBeWritten())
            return refusal();
        QByteArray content;
        for (const T &record : records)
            content.append(platform::bytesOf(record));
        return platform::replaceFile(m_path, content).map([&] {
            m_records = records;
            m_storedCount = records.count();
        });
    }

private:
    tl::unexpected<QString> refusal() const
    {
        return failure(QString("%1 could not be read, so nothing is written to it. Restore the file and "
                               "start this program again. (%2)")
                           .arg(m_path, m_fault));
    }

    QString m_path;
    QString m_fault;
    platform::Array<T> m_records;
    int m_storedCount = 0;
};

} // namespace calibration
