#pragma once

#include <cstring>
#include <type_traits>

// For fields that are named by a pointer to member: through that alone the compiler takes them for aligned.
namespace records {

template<typename Record, typename Value>
Value readField(const Record &record, Value Record::*field)
{
    Value value;
    std::memcpy(&value, &(record.*field), sizeof value);
    return value;
}

template<typename Record, typename Value>
void writeField(Record &record, Value Record::*field, std::type_identity_t<Value> value)
{
    std::memcpy(&(record.*field), &value, sizeof value);
}

} // namespace records
