#pragma once

#include "engine/base/unit.h"
#include "records/rights.h"

#include <vector>

// The rights of the user whom the maintenance window admitted to one of the engine's windows. Until the front
// end has handed them over with SetOperatorRights, nobody has any.
namespace engine::prompts {

Unit &rightsUnit();

// Tells the operator when it refuses.
bool requireRight(records::Right right);

// Has the front end check whether its user may start these channels; it tells the operator when it refuses.
bool mayStart(const std::vector<qint32> &channels);

} // namespace engine::prompts
