#pragma once

#include "printing/store/pages.h"

// The bytes of a report file ("*.rpt"): a signature, then records of a one-byte code and, for three codes, a
// streamed component. There is no end mark, so a file that was cut between two records looks whole.
namespace printing {

QByteArray encodeReport(const std::deque<TMWPageList> &pages);
bool isReport(QByteArrayView bytes);
Result<std::deque<TMWPageList>> decodeReport(QByteArrayView bytes);

} // namespace printing
