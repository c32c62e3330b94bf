#pragma once

#include "platform/files/file.h"
#include "records/forward.h"

namespace engine::base {

// The file name of the procedure that a section of a data file belongs to.
Result<QString> procedureNameIn(const platform::File &file, const records::HeaderType &header);

} // namespace engine::base
