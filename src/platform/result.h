#pragma once

#include <QString>

#include <tl/expected.hpp>

// A value, or a sentence that tells the operator what went wrong.
template<typename T>
using Result = tl::expected<T, QString>;

inline tl::unexpected<QString> failure(QString sentence)
{
    return tl::unexpected(std::move(sentence));
}
