/*
 * Answers JSON requests as a cell balancer and moves its cell voltages with real time. A request
 * picks a function by class and number, and the reply is the same message with its params replaced
 * by the answer. A start stores the target, tick then draws the active cells towards it, and polls
 * report the state and the error that result.
 */
#include "simulator/balancer/balancer.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace simulator {
namespace {

// FClass × 100 + FNum
enum Function { Poll = 1, Clear = 5, Start = 101, Stop = 102, GroupStart = 103, Voltages = 216 };
enum Error { CancelledEarly = 3, BadInformation = 4 };

} // namespace

QByteArray Balancer::receive(quint16, QByteArrayView bytes, platform::Endpoint)
{
    QJsonObject message = QJsonDocument::fromJson(bytes.toByteArray()).object();
    const QJsonObject params = message["params"].toObject();
    QJsonObject answer{{"FClass", params["FClass"]}, {"FNum", params["FNum"]}};
    const int function = params["FClass"].toInt() * 100 + params["FNum"].toInt();
    if (function != Poll && function != Voltages)
        orders.push_back({Clock::now(), bytes.toByteArray(), params});

    switch (function) {
    case Poll:
        answer["balState"] = isBalancing;
        answer["Error"] = error;
        break;
    case Clear:
        answer["Error"] = error = 0;
        break;
    case Start:
    case GroupStart:
        // The start is already in orders, though it gets no answer and has no effect.
        if (!hearsStarts)
            return {};
        start(params);
        break;
    case Stop:
        // A stop at rest leaves the earlier error in place.
        error = std::exchange(isBalancing, false) ? CancelledEarly : error;
        break;
    case Voltages:
        answer["Vcells"] = QJsonArray::fromVariantList(QVariantList(cells.begin(), cells.end()));
        break;
    default:
        return {};
    }
    message["params"] = answer;
    return QJsonDocument(message).toJson(QJsonDocument::Compact);
}

void Balancer::start(const QJsonObject &params)
{
    m_lastTick = Clock::now();
    m_setVoltage = params["Vset"].toDouble();
    m_activeCells = std::size_t(params["activeCells"].toInt());
    // A negative count turns into a huge unsigned one and fails here too, which keeps the span in
    // tick within the cells.
    isBalancing = m_setVoltage > 0 && params["Iset"].toDouble() > 0 && m_activeCells <= cells.size();
    error = isBalancing ? 0 : BadInformation;
}

void Balancer::tick()
{
    const Clock::time_point now = Clock::now();
    // The time of the last tick moves on even at rest.
    const double step =
        voltsPerSecond * std::chrono::duration<double>(now - std::exchange(m_lastTick, now)).count();
    if (!isBalancing)
        return;
    const std::span active = std::span(cells).first(m_activeCells);
    // Each cell moves by one step at most and lands exactly on the target: with a step of 0.005,
    // 3.61 goes to 3.615 on the way to 3.70. The comparison below relies on that.
    for (double &cell : active)
        cell = std::clamp(m_setVoltage, cell - step, cell + step);
    isBalancing =
        error == 0 && std::ranges::any_of(active, [&](double cell) { return cell != m_setVoltage; });
}

Peer::Clock::duration Balancer::timeToTick() const
{
    return isBalancing ? std::chrono::milliseconds(1) : longestRest;
}

void Balancer::restart()
{
    isBalancing = false;
    error = 0;
}

} // namespace simulator
