#pragma once

#include "formats/fra/binaryfiles.h"
#include "platform/bytes.h"

#include <optional>

namespace fralib {

// Nothing for a procedure of another kind, or one that is cut short.
inline std::optional<formats::FraLoadBlock> loadBlockOf(QByteArrayView procedure)
{
    const formats::InHouseFraFile model;
    const auto file = platform::valueAt<formats::InHouseFraFile>(procedure);
    if (procedure.size() < qsizetype(sizeof file) || file.head.Revision != model.head.Revision
        || file.head.SystemType != model.head.SystemType || file.head.FileType != model.head.FileType)
        return std::nullopt;
    return file.load;
}

inline constexpr formats::FraLoadBlock blockOfZeros{.CurrentRange = 0};

} // namespace fralib
