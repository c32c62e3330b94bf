#pragma once

#include "formats/datafile/readdatafile.h"
#include "platform/result.h"

namespace datamgmt {

using GoOn = std::function<bool(int percent)>; // false: cancelled

// Reads a data file to its end, and later what the tester has added to it. One thread uses it.
class GrowingFile
{
public:
    explicit GrowingFile(QString FileName) : m_name(std::move(FileName)) {}

    const QString &name() const { return m_name; }

    // `begin` is told of a new reader: what was taken from the one before is void. `take` hands on a few
    // items, and is false at the end of the data. The outcome is false when cancelled; the next call goes on
    // from there.
    Result<bool> readOn(const std::function<void(formats::TReadDataFile &)> &begin,
                        const std::function<bool(formats::TReadDataFile &)> &take, const GoOn &goOn);

private:
    bool isOutdated() const;

    QString m_name;
    std::unique_ptr<formats::TReadDataFile> m_reader;
    bool m_hasItems = false;
};

} // namespace datamgmt
