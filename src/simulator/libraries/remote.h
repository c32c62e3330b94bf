#pragma once

#include "simulator/potentiostat/potentiostat.h"

// How the simulated libraries reach their Potentiostat.
namespace simulator {

using PointValues = std::array<double, Potentiostat::valueCount>;

Result<QByteArray> askInstrument(quint32 address, const QByteArray &request);
Result<int> numberFrom(quint32 address, const QByteArray &request);
Result<PointValues> pointFrom(quint32 address, int index);

// As the libraries' functions return it.
const char *errorText(const QString &error);
template<typename T>
const char *errorOf(const Result<T> &result)
{
    return result ? nullptr : errorText(result.error());
}

template<typename T, typename Answer>
const char *deliver(const Result<T> &result, Answer *answer)
{
    if (result)
        *answer = Answer(*result);
    return errorOf(result);
}

} // namespace simulator
