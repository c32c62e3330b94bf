/*
 * Turns a type number into its driver. The list in types.inc is included twice: first each entry
 * declares a factory, then it becomes a case, so an entry TYPE(66) calls makeType66(setup).
 */
#include "chamber/drivers/registry.h"

namespace chamber {

#define TYPE(number) std::unique_ptr<Driver> makeType##number(const Setup &setup);
#include "chamber/drivers/types.inc"
#undef TYPE

std::unique_ptr<Driver> makeDriver(int type, const Setup &setup)
{
    switch (type) {
#define TYPE(number)                                                                                         \
    case number:                                                                                             \
        return makeType##number(setup);
#include "chamber/drivers/types.inc"
#undef TYPE
    default:
        return nullptr;
    }
}

} // namespace chamber
