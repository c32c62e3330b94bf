#include "engine/library/linkedengine.h"

namespace engine {

// Naming every export also draws it into the shared library, and fails the link when one has no definition.
Api linkedApi()
{
    return {
#define EXPORT(result, name, parameters) &::name,
#include "engine/api/exports.def"
#undef EXPORT
    };
}

} // namespace engine
